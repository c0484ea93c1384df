#include "game/multiplayer/TARV_UI_ChatMessage.h"
#include "engine/core/Clock.h"
#include "engine/math/ColourText.h"
#include "engine/math/Numbers.h"
#include "engine/ui/Optional.h"
#include "engine/ui/UiGroup.h"

void TARV_UI_ChatMessage::Created()
{
    if (!canvasGroup) canvasGroup = node->GetOrAdd<UiGroup>();
}

void TARV_UI_ChatMessage::Initialize(const std::string& playerName, const std::string& text, Colour colour,
                                     float seconds)
{
    Write(messageText, "<color=#" + Hex(colour) + ">" + Literal(playerName) + ":</color> " + Literal(text));
    lifetime = seconds;
    creationTime = Clock::time;
    if (!canvasGroup) return; // it never woke
    canvasGroup->SetAlpha(1);
    Run(FadeOutAfterDelay());
}

Routine TARV_UI_ChatMessage::FadeOutAfterDelay()
{
    co_await Seconds(lifetime - fadeDuration);
    for (float elapsed = 0; elapsed < fadeDuration;) {
        elapsed += Clock::deltaTime;
        canvasGroup->SetAlpha(1 - Clamp01(elapsed / fadeDuration));
        co_await NextFrame();
    }
    canvasGroup->SetAlpha(0);
    co_await NextFrame();
    Destroy(node);
}
