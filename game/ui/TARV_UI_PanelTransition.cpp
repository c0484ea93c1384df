#include "game/ui/TARV_UI_PanelTransition.h"
#include "engine/core/Clock.h"
#include "engine/math/Numbers.h"
#include "engine/ui/UiGroup.h"
#include "game/core/TARV.h"

using Kind = TARV_UI_PanelTransition::TransitionType;

static float EaseOutCubic(float elapsed, float duration)
{
    const float left = 1 - (duration > 0 ? Clamp01(elapsed / duration) : 1);
    return 1 - left * left * left;
}

bool TARV_UI_PanelTransition::NeedsFade() const
{
    return transitionType == Kind::Fade || transitionType == Kind::FadeScale || transitionType == Kind::FadeSlide ||
           transitionType == Kind::All;
}
bool TARV_UI_PanelTransition::NeedsScale() const
{
    return transitionType == Kind::Scale || transitionType == Kind::FadeScale || transitionType == Kind::ScaleSlide ||
           transitionType == Kind::All;
}
bool TARV_UI_PanelTransition::NeedsSlide() const
{
    return transitionType == Kind::Slide || transitionType == Kind::FadeSlide || transitionType == Kind::ScaleSlide ||
           transitionType == Kind::All;
}

float TARV_UI_PanelTransition::Delta() const { return useUnscaledTime ? Clock::unscaledDelta : Clock::deltaTime; }

void TARV_UI_PanelTransition::Created()
{
    rectTransform = node->Get<UiRect>();
    originalScale = node->LocalScale();
    if (rectTransform) originalPosition = rectTransform->AnchoredPosition();
    if (!NeedsFade()) return;
    canvasGroup = node->Get<UiGroup>();
    if (!canvasGroup) {
        canvasGroup = node->Add<UiGroup>();
        TARV::DebugLog("CanvasGroup component added to " + node->name);
    }
    originalAlpha = canvasGroup->Alpha();
}

void TARV_UI_PanelTransition::Show(const Look& look)
{
    if (canvasGroup) canvasGroup->SetAlpha(look.alpha);
    if (!rectTransform) return;
    node->SetLocalScale(look.scale);
    rectTransform->SetAnchoredPosition(look.position);
}

void TARV_UI_PanelTransition::Enabled()
{
    transition.Stop();
    Show(Original());
    if (transitionType != Kind::None) transition = Run(Transition());
}

void TARV_UI_PanelTransition::Disabled()
{
    transition.Stop();
    autoFade.Stop();
    Show(Original());
}

Routine TARV_UI_PanelTransition::Transition()
{
    constexpr Vec2 ways[] = {{0, 1}, {0, -1}, {-1, 0}, {1, 0}};
    Look from = Original(), to = Original();
    if (NeedsFade()) from.alpha = 0;
    if (NeedsScale()) {
        const float starts[] = {0, 1.2f, customStartScale};
        from.scale = originalScale * starts[int(scaleMode)];
        if (scaleMode == ScaleMode::Custom) to.scale = originalScale * customTargetScale;
    }
    if (NeedsSlide()) from.position = originalPosition + ways[int(slideDirection)] * slideDistance;
    Show(from);
    for (float elapsed = 0; elapsed < duration;) {
        co_await NextFrame();
        elapsed += Delta();
        const float k = EaseOutCubic(elapsed, duration);
        Show({Lerp(from.alpha, to.alpha, k), Lerp(from.scale, to.scale, k), Lerp(from.position, to.position, k)});
    }
    Show(to);
    if (autoFadeOutDelay > 0 && canvasGroup) autoFade = Run(AutoFadeOut());
}

Routine TARV_UI_PanelTransition::AutoFadeOut()
{
    if (useUnscaledTime) co_await RealSeconds(autoFadeOutDelay);
    else co_await Seconds(autoFadeOutDelay);
    co_await FadeOut();
    node->SetActive(false);
}

Routine TARV_UI_PanelTransition::FadeOut()
{
    if (!canvasGroup) co_return;
    const float from = canvasGroup->Alpha();
    for (float elapsed = 0; elapsed < duration;) {
        co_await NextFrame();
        elapsed += Delta();
        canvasGroup->SetAlpha(Lerp(from, 0.f, EaseOutCubic(elapsed, duration)));
    }
    canvasGroup->SetAlpha(0);
}
