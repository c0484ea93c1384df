#include "content/screens/Lessons.h"
#include "content/screens/Pieces.h"
#include "engine/core/Application.h"
#include "engine/core/Assets.h"
#include "game/ui/TARV_TutorialManager.h"
#include "game/ui/TARV_TutorialPopup.h"
#include "game/ui/TARV_TutorialPopupParent.h"
#include "game/ui/TARV_UI_PanelTransition.h"
#include <utility>

namespace {
using Data = TARV_TutorialData;
using Category = Data::TutorialCategory;

struct Lesson {
    Category category;
    const char *title, *text;
};
constexpr Lesson lessons[] = { // in the order of their numbers
    {Category::DrivingControls, "The town is yours", "Drive where you like. Speed, drifts and jumps earn money."},
    {Category::DrivingControls, "Look around", "Drag over the picture to turn the view around your car."},
    {Category::DrivingControls, "Handbrake", "It locks the rear wheels. A short pull in a bend turns the car tightly."},
    {Category::DrivingControls, "That left a mark", "Repairs are free: drive into a green ring, a green cross on the map."},
    {Category::MissionSystem, "A mission starts here", "Its sign tells what to do, in what time, and the reward."},
    {Category::MissionSystem, "Gates and cones", "Drive through all gates in order, or knock over every cone. Orange dots "
                                                 "on the map are missions."},
    {Category::MissionSystem, "Well driven", "The reward is yours. The sign gives you another try after a while."},
    {Category::MissionSystem, "Against the clock", "The time that is left stands at the top. The arrow shows the way."},
    {Category::Multiplayer, "Play together", "Open a room of your own, or join one."},
    {Category::Multiplayer, "Your room", "Others see it by its name and can join while there is a free place."},
    {Category::Multiplayer, "Rooms", "Choose one from the list to drive in the same town."},
    {Category::Multiplayer, "Missions together", "A mission begins for all players who are ready."},
    {Category::Progression, "Your money", "It buys cars, parts and upgrades."},
    {Category::Progression, "A new car", "Its price stands below it. What you own stays yours."},
    {Category::Progression, "Make it your own", "Try parts on for free; you pay when you leave."},
    {Category::Progression, "Nothing to save", "The game keeps your money and cars by itself."}};

template<size_t number> void Fill(Data& data)
{
    data.tutorialID = Data::TutorialID(number);
    data.category = lessons[number].category;
    data.tutorialTitle = lessons[number].title;
    data.tutorialDescription = lessons[number].text;
    data.autoDismissDelay = 7;
}

template<size_t... number> void OfferAll(std::index_sequence<number...>)
{
    (OfferAsset<Data>(std::string("Tutorials/") + TARV_TutorialManager::NameOf(Data::TutorialID(number)), Fill<number>),
     ...);
}

// Below the menu button, where it hides nothing of the road.
void BuildCard(Node& root)
{
    constexpr Vec2 size{430, 176};
    constexpr float inside = 400;
    root.Add<UiRect>();
    root.layer = layerUI;
    const Ref<Image> card = NewPanel("Card", &root);
    card->SetColour(screenShade);
    card->catchesPointer = false;
    Place(card->Rect(), {Application::phone ? 0.5f : 0.f, 1}, {Application::phone ? 0.f : 30.f, -106}, size);
    const Ref<TARV_UI_PanelTransition> entry = card->node->Add<TARV_UI_PanelTransition>();
    entry->transitionType = TARV_UI_PanelTransition::TransitionType::FadeSlide;
    entry->slideDirection = TARV_UI_PanelTransition::SlideDirection::Left;

    const Ref<TARV_TutorialPopup> popup = root.Add<TARV_TutorialPopup>();
    popup->popupPanel = card->node;
    const Ref<PlainText> title = NewLabel("Title", card->node, "", {0, 60}, looks::heading, looks::text, true);
    title->Rect().SetSizeDelta({inside, 34});
    const Ref<PlainText> text = NewLabel("Text", card->node, "", {0, 13}, looks::small + 2, looks::dimText);
    text->Rect().SetSizeDelta({inside, 56});
    text->SetWraps(true);
    popup->titleText = title;
    popup->descriptionText = text;
    const auto button = [&](const char* name, float x, ButtonLook look) {
        const Ref<Button> made = NewButton(name, card->node, name, look);
        Place(*UiRect::Of(*made->node), {0.5f, 0}, {x, 12}, {190, 40});
        return made;
    };
    popup->skipAllButton = button("No more tips", -102, ButtonLook::Quiet);
    popup->skipMessageButton = button("Got it", 102, ButtonLook::Plain);
}
} // namespace

void OfferLessons()
{
    OfferAll(std::make_index_sequence<std::size(lessons)>());
    OfferTemplate("Lesson card", BuildCard);
}

void AddLessons(Ref<Node> screen)
{
    NewLayer("Lessons", screen, ScreenRole::Hint)->Add<TARV_TutorialPopupParent>();
    NewNode("TARV_TutorialManager")->Add<TARV_TutorialManager>();
}
