#include "content/places/SpeedReadout.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "engine/ui/Build.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_RuntimeSettings.h"
#include "vehicle/core/VOKA_SceneManager.h"

#include <charconv>

namespace {
constexpr float size = 250, ringWidth = 13; // units
constexpr float sweep = 0.75f;              // of the circle; the gear stands in the open quarter
constexpr Colour back{0.03f, 0.035f, 0.05f, 0.55f}, calm{0.92f, 0.94f, 0.97f, 1};

Ref<Image> Ring(const char* name, Ref<Node> parent, Colour colour, float inset)
{
    const Ref<Image> ring = NewImage(name, parent, colour);
    ring->catchesPointer = false;
    ring->Rect().Fill(inset);
    ring->SetFilled(FillKind::Radial, FillStart::Bottom, true);
    ring->SetRing(ringWidth);
    ring->SetFill(sweep);
    return ring;
}

Ref<PlainText> Label(const char* name, Ref<Node> parent, Vec2 at, float height, Colour colour)
{
    const Ref<PlainText> text = NewText(name, parent, "", height, colour, Align::Middle);
    text->SetWraps(false);
    text->Rect().SetAnchoredPosition(at);
    text->Rect().SetSizeDelta({180, height * 1.2f});
    return text;
}
} // namespace

void SpeedReadout::Created()
{
    const Ref<UiRect> place = NewRect("Speed", node);
    dial = place->node;
    place->SetAnchors({1, 0}, {1, 0});
    place->SetPivot({1, 0});
    place->SetAnchoredPosition({-44, 40});
    place->SetSizeDelta({size, size});
    const Ref<Image> disc = NewImage("Disc", dial, back);
    disc->catchesPointer = false;
    disc->Rect().Fill();
    disc->SetRadius(size / 2);
    Ring("Track", dial, {1, 1, 1, 0.13f}, 12);
    revs = Ring("Revs", dial, calm, 12);
    speed = Label("Number", dial, {0, 14}, 84, looks::text);
    speed->SetBold(true);
    unit = Label("Unit", dial, {0, -40}, 20, looks::dimText);
    gear = Label("Gear", dial, {64, -72}, 42, looks::accent);
    gear->SetBold(true);
}

void SpeedReadout::Frame()
{
    const Ref<VOKA_CarController> car = VOKA_SceneManager::Instance()->activePlayerVehicle;
    if (dial->OwnActive() != bool(car)) dial->SetActive(bool(car));
    if (car) Show(*car);
}

void SpeedReadout::Show(const VOKA_CarController& car)
{
    const Ref<VOKA_Settings> settings = VOKA_RuntimeSettings::VOKASettingsInstance();
    const bool miles = settings && settings->useMPH;
    char text[12];
    const int shown = int(car.absoluteSpeed() * (miles ? 0.621371f : 1) + 0.5f);
    speed->SetText({text, size_t(std::to_chars(text, text + sizeof text, shown).ptr - text)});
    unit->SetText(miles ? "mph" : "km/h");
    const char digit = char('1' + Clamp(car.currentGear, 0, 8));
    gear->SetText(car.reversingNow ? "R" : car.NGearNow ? "N" : std::string_view(&digit, 1));

    const float share = Clamp01(car.engineRPM / std::max(car.maxEngineRPM, 1.f));
    revs->SetFill(Follow(revs->Fill(), share * sweep, 18, Clock::deltaTime));
    revs->SetColour(share > 0.9f ? looks::bad : share > 0.75f ? looks::accent : calm);
}
