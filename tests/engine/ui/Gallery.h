/*
 * Builds a canvas with three columns: controls in the first, text, bars and gauges in the second,
 * a scrolling list of 170 rows in the third. The constructor does the whole work and keeps Refs to
 * the pieces that tests and benches want to change or read. AddRow fills the list, and Row, Value
 * and Card find a row's pieces again by index and node name, so names and order in AddRow are part
 * of what callers rely on.
 */
#pragma once
// One screen with every control, and a long menu: for pictures, tests and measurements.
#include "engine/ui/Build.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UiEvents.h"
#include <string>

struct Gallery {
    Ref<Canvas> canvas;
    Ref<Button> button, accent, quiet, off;
    Ref<Toggle> on, toggle;
    Ref<Slider> slider, whole;
    Ref<Dropdown> dropdown;
    Ref<RichTextField> field, written;
    Ref<ScrollView> list;
    Ref<PlainText> sample;

    Gallery()
    {
        canvas = NewCanvas("Gallery");
        canvas->node->Add<UiEvents>();
        const Ref<Image> back = NewImage("Back", canvas->node, looks::screen);
        back->Rect().Fill();

        // Makes a panel anchored to the left edge and stretched over the canvas height less 80, so
        // 40 stay free above and below. Callers choose x and width so that columns do not overlap:
        // 40 + 560 ends at 600, and the next begins at 640.
        const auto column = [&](const char* name, float x, float width, const char* title) {
            const Ref<Image> panel = NewPanel(name, canvas->node);
            panel->SetColour({0.09f, 0.1f, 0.125f, 1});
            panel->Rect().SetAnchors({0, 0}, {0, 1});
            panel->Rect().SetPivot({0, 0.5f});
            panel->Rect().SetAnchoredPosition({x, 0});
            panel->Rect().SetSizeDelta({width, -80});
            AddStack(panel->node, Axis::Vertical, 14, 28);
            NewText("Title", panel->node, title, looks::title)->SetBold(true);
            return panel->node;
        };
        const Ref<Node> left = column("Buttons", 40, 560, "Buttons");
        const Ref<Node> row = NewRect("Row", left)->node;
        AddStack(row, Axis::Horizontal, looks::gap);
        SetHeight(row, looks::rowHeight);
        accent = NewButton("Accent", row, "Start race", ButtonLook::Accent);
        button = NewButton("Plain", row, "Garage");
        quiet = NewButton("Quiet", row, "Back", ButtonLook::Quiet);
        off = NewButton("Off", left, "Not available yet");
        off->SetInteractable(false);
        on = NewToggle("On", left, "Traction control");
        on->SetSilently(true);
        toggle = NewToggle("Toggle", left, "Vibration");
        NewText("Heading", left, "Steering sensitivity", looks::small, looks::dimText);
        slider = NewSlider("Slider", left, 0, 1, 0.62f);
        NewText("Heading 2", left, "Players", looks::small, looks::dimText);
        whole = NewSlider("Whole", left, 2, 20, 8);
        whole->SetWholeNumbers(true);
        dropdown = NewDropdown("Dropdown", left, {"Automatic", "D-N-R-P", "Manual"});
        field = NewTextField("Field", left, "Player name");
        written = NewTextField("Written", left, "Player name");
        // Letters outside ASCII and a long dash are here on purpose of the picture; the field
        // above keeps its initial state for comparison.
        written->SetSilently("Ayşe Müller — 42");

        const Ref<Node> middle = column("Texts", 640, 560, "Type");
        NewText("Heading", middle, "Heading of a section", looks::heading)->SetBold(true);
        // Covers bold, a colour by name and one by number, signs outside ASCII, and a bare < that
        // must not be taken for the start of a tag.
        sample = NewText(
            "Body", middle,
            "Drive to the <b>harbour</b> within <color=orange>2:30</color>. Dents cost <color=#4CD972>$ 120</color> "
            "each, and 3 < 5 stays text. Temperature −4 °C, ± 2 · × β Δ.");
        NewText("Small", middle, "Small print: the same words stay crisp at any canvas scale.", looks::small,
                looks::dimText);
        // The first entry spells out std::pair and so fixes the type of the list; the others can
        // then be plain braces.
        for (const auto& [name, colour] :
             {std::pair{"Good", looks::good}, {"Accent", looks::accent}, {"Bad", looks::bad}}) {
            const Ref<UiRect> bar = NewRect(std::string(name) + " bar", middle);
            SetHeight(bar->node, 14);
            const Ref<Image> way = NewImage("Way", bar->node, looks::track);
            const Ref<Image> full = NewImage("Full", bar->node, colour);
            for (const Ref<Image>& image : {way, full}) image->SetRadius(7), image->Rect().Fill();
            // Has to follow Fill, which stretches the image over the whole bar. The right edge
            // then goes to the red share of the colour, so a red of 0.9 fills nine tenths.
            full->Rect().SetAnchorMax({colour.r, 1});
        }
        const Ref<Node> gauges = NewRect("Gauges", middle)->node;
        AddStack(gauges, Axis::Horizontal, 24);
        SetHeight(gauges, 170);
        for (const float share : {0.25f, 0.6f, 0.9f}) {
            const Ref<UiRect> gauge = NewRect("Gauge", gauges);
            // The full track is made first and the lit arc second, so the lit one is drawn over
            // it.
            for (const bool lit : {false, true}) {
                const Ref<Image> arc = NewImage(lit ? "Lit" : "Way", gauge->node, lit ? looks::accent : looks::track);
                arc->Rect().SetSizeDelta({150, 150});
                arc->SetFilled(FillKind::Radial);
                arc->SetRing(12);
                arc->SetFill(lit ? share : 1);
            }
            NewText("Value", gauge->node, std::to_string(int(share * 100)) + " %", looks::heading, looks::text,
                    Align::Middle)
                ->Rect()
                .Fill();
            const Ref<Image> needle = NewImage("Needle", gauge->node, looks::bad);
            needle->Rect().SetSizeDelta({5, 18});
            // The pivot lies 2.6 needle heights below the needle, 46.8 units, and sits at the
            // middle of the gauge. Turning about it carries the needle round the ring between 46.8
            // and 64.8 from the centre.
            needle->Rect().SetPivot({0.5f, -2.6f});
            // A share of 0 points down and growing shares go clockwise: 0.25 gives 90 degrees, 0.6
            // gives -36 and 0.9 gives -144.
            needle->node->SetLocalAngles({0, 0, 180 - 360 * share});
        }

        const Ref<Node> right = column("List", 1240, 640, "170 rows");
        list = NewScrollView("List", right);
        const Ref<LayoutHint> hint = list->node->Add<LayoutHint>();
        hint->SetPreferred(-1, 850);
        // Needs list to be set already, since AddRow hangs its rows on the list's content.
        for (int i = 0; i < 170; ++i) AddRow(i);
    }

    void AddRow(int i) // name, value and a switch over a card that opens
    {
        const Ref<Image> row = NewImage("Row " + std::to_string(i), list->content->node, {1, 1, 1, 0.035f});
        row->SetRadius(looks::radius);
        AddStack(row->node, Axis::Vertical, 4, 10);
        const Ref<Node> head = NewRect("Head", row->node)->node;
        SetHeight(head, 34);
        const Ref<Toggle> toggle = NewToggle("Switch", head, "Feature number " + std::to_string(i + 1));
        UiRect::Of(*toggle->node)->Fill();
        // Switches on rows 0, 3, 6 and so on, so the list shows both states.
        toggle->SetSilently(i % 3 == 0);
        // Multiplying by 37 spreads the numbers so that neighbours differ: row 4 shows 148 % 100,
        // which is 48 %.
        const Ref<PlainText> value =
            NewText("Value", head, std::to_string(i * 37 % 100) + " %", looks::body, looks::accent, Align::Right);
        value->Rect().Fill();
        // Keeps 80 units free at the right, so the number does not run into the switch.
        value->Rect().SetOffsetMax({-80, 0});
        const Ref<PlainText> card = NewText("Card", row->node,
                                            "What this feature does, in two or three lines that wrap at the "
                                            "width of the row and push the rows below down.",
                                            looks::small, looks::dimText);
        // Row 3 alone starts with its card open; the others hold a closed one that Card(i) can
        // open.
        card->node->SetActive(i == 3);
    }
    // Works because rows are added in order and nothing else is put into the content: child i is
    // row i, counted from 0, while its label says i + 1.
    Ref<Node> Row(int i) const { return list->content->node->Child(i); }
    // The path repeats the node names given in AddRow; rename one there and it has to change here.
    Ref<PlainText> Value(int i) const { return Row(i)->ChildNamed("Head/Value")->Get<PlainText>(); }
    Ref<Node> Card(int i) const { return Row(i)->ChildNamed("Card"); }
};
