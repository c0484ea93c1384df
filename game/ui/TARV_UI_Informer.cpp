#include "game/ui/TARV_UI_Informer.h"
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/ui/TextGraphic.h"
#include "engine/ui/UiClip.h"
#include "game/core/TARV.h"

void Inform(const std::string& title, const std::string& description)
{
    if (const Ref<TARV_UI_Informer> informer = TARV_UI_Informer::Instance()) informer->Info(title, description);
}

static std::vector<TARV_UI_Informer::InfoMessage> waiting; // for a scene that can show them
static const AtStartFunction forgetWaiting{[] { waiting.clear(); }};

void InformSoon(const std::string& title, const std::string& description)
{
    if (TARV_UI_Informer::Instance()) Inform(title, description);
    else waiting.push_back({title, description});
}

void TARV_UI_Informer::Started()
{
    for (const InfoMessage& message : std::exchange(waiting, {})) Info(message.title, message.description);
}

void TARV_UI_Informer::Info(const std::string& title, const std::string& description)
{
    const InfoMessage message{title, description};
    if (std::find(messageQueue.begin(), messageQueue.end(), message) != messageQueue.end()) return;
    messageQueue.push_back(message);
    if (!isDisplaying && separationTimer <= 0) ShowNext();
}

void TARV_UI_Informer::ShowNext()
{
    isDisplaying = !messageQueue.empty();
    if (!isDisplaying) return;
    const InfoMessage message = messageQueue.front();
    messageQueue.pop_front();
    Display(message);
}

void TARV_UI_Informer::Display(const InfoMessage& message)
{
    timer = displayDuration;
    if (infoText) infoText->SetText(message.title);
    else TARV::DebugLogWarning("infoText is null in TARV_UI_Informer!");
    if (infoDescriptionText) {
        infoDescriptionText->node->SetActive(!message.description.empty());
        infoDescriptionText->SetText(message.description);
    }
    if (animator) animator->Play();
}

void TARV_UI_Informer::ShowPanel(bool on)
{
    if (content && content->OwnActive() != on) content->SetActive(on);
}

void TARV_UI_Informer::Frame()
{
    if (separationTimer > 0) {
        separationTimer -= Clock::deltaTime;
        ShowPanel(false);
        if (separationTimer > 0) return;
        separationTimer = 0;
        return ShowNext();
    }
    if (timer > 0) {
        timer -= Clock::deltaTime;
        return ShowPanel(true);
    }
    timer = 0;
    if (isDisplaying) {
        isDisplaying = false;
        if (!messageQueue.empty()) {
            separationTimer = messageSeparationDelay;
            return;
        }
    }
    ShowPanel(false);
}

void TARV_UI_Informer::ClearQueue()
{
    messageQueue.clear();
    timer = separationTimer = 0;
    isDisplaying = false;
    ShowPanel(false);
}
