#include "content/screens/TelemetryPanel.h"
#include "content/screens/Pieces.h"
#include "engine/core/Assets.h"
#include "engine/ui/Canvas.h"
#include "vehicle/core/VOKA_RuntimeSettings.h"
#include "vehicle/core/VOKA_Settings.h"
#include "vehicle/input_camera_hud/hud/VOKA_Telemetry.h"
#include "vehicle/input_camera_hud/hud/VOKA_UIGraph.h"
#include "vehicle/input_camera_hud/hud/VOKA_UIGraphDriver.h"

namespace {
constexpr float type = 16, textHeight = 20;
constexpr float width = 1232, height = 10 * textHeight + 24, top = -144; // of the texts, below the mission's clock

Ref<Node> AddColumn(Ref<Node> panel, float width)
{
    const Ref<Node> column = NewRect("Column", panel)->node;
    AddStack(column, Axis::Vertical, 0);
    SetWidth(column, width);
    return column;
}

Ref<TextGraphic> AddLine(Ref<Node> column, Colour colour = looks::text)
{
    const Ref<PlainText> line = NewText("Line", column, "", type, colour);
    line->SetWraps(false);
    line->SetMarkup(false);
    line->SetAutoSize(12, type);
    SetHeight(line->node, textHeight);
    return line;
}

void AddTexts(VOKA_Telemetry& telemetry, Ref<Node> panel)
{
    using Text = Ref<TextGraphic>;
    const Ref<Node> state = AddColumn(panel, 236), inputs = AddColumn(panel, 196);
    for (Text* text : {&telemetry.physicalSpeed, &telemetry.wheelSpeed, &telemetry.engineRPM, &telemetry.gear,
                       &telemetry.finalTorque, &telemetry.controllable, &telemetry.ABS, &telemetry.ESP, &telemetry.TCS})
        *text = AddLine(state);
    for (Text* text :
         {&telemetry.throttle_P, &telemetry.brake_P, &telemetry.steer_P, &telemetry.handbrake_P, &telemetry.clutch_P,
          &telemetry.throttle_V, &telemetry.brake_V, &telemetry.steer_V, &telemetry.handbrake_V, &telemetry.clutch_V})
        *text = AddLine(inputs);
    for (int wheel = 0; wheel < 4; wheel++) {
        const Ref<Node> column = AddColumn(panel, 184);
        VOKA_Telemetry::WheelInfo row;
        row.wheelName = AddLine(column, looks::accent);
        for (Text* text : {&row.RPM_Wheel, &row.Torque_Wheel, &row.Brake_Wheel, &row.Force_Wheel, &row.Angle_Wheel,
                           &row.Sideways_Wheel, &row.Forward_Wheel, &row.GroundHit_Wheel})
            *text = AddLine(column);
        telemetry.wheelInfos.push_back(row);
    }
}

using Channel = VOKA_UIGraphDriver::DataChannel;

// Without a range the graph fits itself to its numbers.
Ref<VOKA_UIGraphDriver> AddGraph(Ref<Node> root, const char* title, int place, Vec2 range,
                                 std::initializer_list<Channel> channels)
{
    constexpr Colour colours[] = {looks::accent, {0.3f, 0.75f, 1, 1}, looks::good};
    const Ref<VOKA_UIGraph> graph = NewRect(title, root)->node->Add<VOKA_UIGraph>();
    graph->catchesPointer = false;
    graph->backgroundColor = screenShade;
    graph->autoRange = range.x == range.y;
    graph->fixedRange = range;
    constexpr Vec2 size{260, 110};
    const Vec2 cell{float(place % 2), float(place / 2)};
    Place(graph->Rect(), {0, 1}, {hudMargin + cell.x * (size.x + 8), top - height - 8 - cell.y * (size.y + 8)}, size);
    const Ref<VOKA_UIGraphDriver> driver = graph->node->Add<VOKA_UIGraphDriver>();
    driver->targetGraph = graph;
    for (const Channel channel : channels) {
        const int index = int(graph->series.size());
        graph->series.push_back({.label = title, .color = colours[index], .lineWidth = 2});
        driver->bindings.push_back({channel, index});
    }
    const Ref<PlainText> label = NewText("Title", graph->node, title, type, looks::dimText, Align::TopLeft);
    label->Rect().Fill(8);
    return driver;
}

void AddCurves(Ref<Node> root)
{
    const Ref<VOKA_UIGraphDriver> driver = AddGraph(root, "Curve", 3, {}, {});
    driver->targetGraph->series.push_back({.label = "Curve", .color = looks::accent, .lineWidth = 2});
    const auto button = [&](const char* name, float x) {
        const Ref<Button> made = NewButton(name, driver->node, name);
        Place(*UiRect::Of(*made->node), {1, 0}, {x, 6}, {110, 32});
        return made;
    };
    button("Torque", -122)->click.Add<&VOKA_UIGraphDriver::ShowTorqueCurve>(driver, 0);
    button("Steering", -6)->click.Add<&VOKA_UIGraphDriver::ShowSteeringCurve>(driver, 0);
}

void Build(Node& root)
{
    const Ref<Canvas> canvas = root.Add<Canvas>();
    canvas->order = -10; // below the HUD: lessons and news come for a moment and must be read
    canvas->leastSize = {1280, 720};
    canvas->leastScale = 0.5f; // small elsewhere: the car should stay in view
    AddScreenPart(&root, ScreenRole::Readout);
    const Ref<VOKA_Telemetry> telemetry = root.Add<VOKA_Telemetry>();
    const Ref<Image> panel = NewShade("Texts", &root, {0, 1}, {hudMargin, top}, {width, height});
    panel->SetColour(sheetColour);
    AddStack(panel->node, Axis::Horizontal, 8, 12)->expandWidth = false;
    AddTexts(*telemetry, panel->node);
    AddGraph(&root, "Engine RPM", 0, {0, 9000}, {Channel::EngineRPM});
    AddGraph(&root, "Throttle, brake", 1, {-0.05f, 1.3f}, {Channel::ThrottleInput, Channel::BrakeInput});
    AddGraph(&root, "G-force: long., lat.", 2, {-1.5f, 1.5f}, {Channel::GForce_Longitudinal, Channel::GForce_Lateral});
    AddCurves(&root);
}
} // namespace

void OfferTelemetry() { OfferTemplate("VOKA_Telemetry", Build); }

void TelemetrySwitch::Enabled()
{
    if (const Ref<Toggle> toggle = node->Get<Toggle>()) toggle->SetSilently(bool(Any<VOKA_Telemetry>()));
}

void TelemetrySwitch::Show(bool on)
{
    const Ref<VOKA_Settings> settings = VOKA_RuntimeSettings::VOKASettingsInstance();
    if (const Ref<VOKA_Telemetry> telemetry = Any<VOKA_Telemetry>(Which::All)) telemetry->node->SetActive(on);
    else if (on && settings && settings->VOKATelemetry) Instantiate(settings->VOKATelemetry);
}
