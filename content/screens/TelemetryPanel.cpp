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
constexpr float type = 16, rowHeight = 21;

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
    SetHeight(line->node, rowHeight);
    return line;
}

void AddTexts(VOKA_Telemetry& telemetry, Ref<Node> panel)
{
    using Text = Ref<TextGraphic>;
    const Ref<Node> state = AddColumn(panel, 230), inputs = AddColumn(panel, 210);
    for (Text* text : {&telemetry.physicalSpeed, &telemetry.wheelSpeed, &telemetry.engineRPM, &telemetry.gear,
                       &telemetry.finalTorque, &telemetry.controllable, &telemetry.ABS, &telemetry.ESP, &telemetry.TCS})
        *text = AddLine(state);
    for (Text* text : {&telemetry.throttle_P, &telemetry.brake_P, &telemetry.steer_P, &telemetry.handbrake_P,
                       &telemetry.clutch_P, &telemetry.throttle_V, &telemetry.brake_V, &telemetry.steer_V,
                       &telemetry.handbrake_V, &telemetry.clutch_V})
        *text = AddLine(inputs);
    for (int wheel = 0; wheel < 4; wheel++) {
        const Ref<Node> column = AddColumn(panel, 190);
        VOKA_Telemetry::WheelInfo row;
        row.wheelName = AddLine(column, looks::accent);
        for (Text* text : {&row.RPM_Wheel, &row.Torque_Wheel, &row.Brake_Wheel, &row.Force_Wheel, &row.Angle_Wheel,
                           &row.Sideways_Wheel, &row.Forward_Wheel, &row.GroundHit_Wheel})
            *text = AddLine(column);
        telemetry.wheelInfos.push_back(row);
    }
}

using Channel = VOKA_UIGraphDriver::DataChannel;

void AddGraph(Ref<Node> root, const char* title, Vec2 at, std::initializer_list<Channel> channels)
{
    constexpr Colour colours[] = {looks::accent, {0.3f, 0.75f, 1, 1}, looks::good};
    const Ref<VOKA_UIGraph> graph = NewRect(title, root)->node->Add<VOKA_UIGraph>();
    graph->catchesPointer = false;
    graph->backgroundColor = screenShade;
    Place(graph->Rect(), {0, 1}, at, {430, 150});
    const Ref<VOKA_UIGraphDriver> driver = graph->node->Add<VOKA_UIGraphDriver>();
    driver->targetGraph = graph;
    for (const Channel channel : channels) {
        const int index = int(graph->series.size());
        graph->series.push_back({.label = title, .color = colours[index], .lineWidth = 2});
        driver->bindings.push_back({channel, index});
    }
    const Ref<PlainText> label = NewText("Title", graph->node, title, type, looks::dimText, Align::TopLeft);
    label->Rect().Fill(8);
}

void Build(Node& root)
{
    const Ref<Canvas> canvas = root.Add<Canvas>();
    canvas->order = 10;
    AddScreenPart(&root, ScreenRole::Readout);
    const Ref<VOKA_Telemetry> telemetry = root.Add<VOKA_Telemetry>();
    const Ref<Image> panel = NewPanel("Texts", &root);
    panel->SetColour(screenShade);
    panel->catchesPointer = false;
    Place(panel->Rect(), {0, 1}, {110, -26}, {1310, 242});
    AddStack(panel->node, Axis::Horizontal, 12, 16)->expandWidth = false;
    AddTexts(*telemetry, panel->node);
    AddGraph(&root, "Engine RPM", {110, -280}, {Channel::EngineRPM});
    AddGraph(&root, "Throttle, brake", {110, -442}, {Channel::ThrottleInput, Channel::BrakeInput});
    AddGraph(&root, "G along, across", {110, -604}, {Channel::GForce_Longitudinal, Channel::GForce_Lateral});
}
} // namespace

void OfferTelemetry() { OfferTemplate("VOKA_Telemetry", Build); }

void TelemetrySwitch::Enabled()
{
    if (const Ref<Dropdown> dropdown = node->Get<Dropdown>()) dropdown->SetSilently(Any<VOKA_Telemetry>() ? 1 : 0);
}

void TelemetrySwitch::Show(int on)
{
    const Ref<VOKA_Settings> settings = VOKA_RuntimeSettings::VOKASettingsInstance();
    if (const Ref<VOKA_Telemetry> telemetry = Any<VOKA_Telemetry>(Which::All)) telemetry->node->SetActive(on == 1);
    else if (on == 1 && settings && settings->VOKATelemetry) Instantiate(settings->VOKATelemetry);
}
