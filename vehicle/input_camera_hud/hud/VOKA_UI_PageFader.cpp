#include "vehicle/input_camera_hud/hud/VOKA_UI_PageFader.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "engine/ui/ScreenPart.h"
#include "engine/ui/UiGroup.h"

void VOKA_UI_PageFader::Created()
{
    canvasGroup = node->Get<UiGroup>();
    if (canvasGroup) defAlpha = canvasGroup->Alpha();
}

void VOKA_UI_PageFader::Enabled()
{
    StopRoutines();
    if (!canvasGroup) return;
    TakePart(true);
    Run(FadeIn());
}

// While it fades out, keys and fingers already reach what lies behind it.
void VOKA_UI_PageFader::TakePart(bool on)
{
    canvasGroup->blocksPointer = on;
    if (const Ref<ScreenPart> page = node->Get<ScreenPart>()) page->SetEnabled(on);
}

void VOKA_UI_PageFader::FadeOutAndDisable()
{
    if (!canvasGroup || !node->ActiveInTree()) return node->SetActive(false);
    StopRoutines();
    TakePart(false);
    Run(FadeOut());
}

Routine VOKA_UI_PageFader::FadeIn()
{
    canvasGroup->SetAlpha(0);
    for (float elapsed = 0; elapsed < duration;) {
        co_await NextFrame();
        elapsed += Clock::unscaledDelta;
        canvasGroup->SetAlpha(Clamp01(elapsed / duration));
    }
    canvasGroup->SetAlpha(defAlpha);
}

Routine VOKA_UI_PageFader::FadeOut()
{
    const float start = canvasGroup->Alpha();
    for (float elapsed = 0; elapsed < duration;) {
        co_await NextFrame();
        elapsed += Clock::unscaledDelta;
        canvasGroup->SetAlpha(start * (1 - Clamp01(elapsed / duration)));
    }
    canvasGroup->SetAlpha(0);
    node->SetActive(false);
}
