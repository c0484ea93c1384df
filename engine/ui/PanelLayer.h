#pragma once
#include "engine/ui/Panel.h"
#include "engine/ui/TextEditor.h"
#include "engine/ui/UiPainter.h"
#include <string>
#include <vector>

class Component;

// What stands behind Panel: the pieces of the area under way, their places, and the presses on those of the frame
// before. Places are in pixels from the bottom left.
class PanelLayer {
public:
    static PanelLayer& Get();
    void HearPointers(); // matches presses with the places that were seen
    bool Covers(Vec2 pixels) const;
    void DrawAll(); // calls the benches
    const UiPainter& Painted() const { return painter; }

private:
    friend class Panel;
    enum class Kind : uint8_t { Column, Row, Scroll, Space, Fill, Label, Button, Toggle, Edit, Picture };
    struct Piece {
        Kind kind = Kind::Column;
        int parent = -1, next = -1, first = -1, last = -1; // other pieces
        Extent extent = {};
        Style style = {};
        uint32_t textAt = 0, textLength = 0; // in `words`
        uint64_t id = 0;
        bool on = false, enabled = true, wraps = false;
        Ref<Texture> picture = {};
        Vec2* scroll = nullptr;
        Vec2 natural = {}; // what it wants, units
    };
    struct Spot { // something that can be pressed
        uint64_t id;
        Area place;
        Kind kind;
        bool enabled;
    };

    static void BeginBench(Panel&, const Component&);
    void BeginArea(Area, const Style&);
    void EndArea();
    Piece& Add(Kind);
    uint64_t Identify(std::string_view label, Kind);
    Piece& AddText(Kind, std::string_view, const Style&, Extent, bool enabled);
    std::string_view TextOf(const Piece& p) const { return std::string_view(words).substr(p.textAt, p.textLength); }
    bool TakeClick(uint64_t id);
    bool EditText(std::string&, uint64_t id);

    void Measure(Piece&, float width); // sets `natural`
    void MeasureColumn(Piece&, float width);
    void MeasureRow(Piece&, float width);
    void Place(Piece&, Area units, const Area* clip);
    void PlaceColumn(Piece&, Area, const Area* clip);
    void PlaceRow(Piece&, Area, const Area* clip);
    void PlaceScroll(Piece&, Area, const Area* clip);
    void Draw(const Piece&, Area units);
    void DrawText(std::string_view, const Style&, Area units, bool wraps, bool enabled);
    void DrawEdit(const Piece&, Area units);
    Vec2 TextSize(std::string_view, const Style&, float wrapAt) const;
    Area Pixels(Area units) const;
    template<class F> void EachChild(const Piece& parent, F f)
    {
        for (int i = parent.first; i >= 0; i = pieces[size_t(i)].next) f(pieces[size_t(i)]);
    }

    PanelSkin skin;
    UiPainter painter;
    float scale = 1; // pixels per unit

    // The area under way.
    std::vector<Piece> pieces;
    int open = -1; // the container that takes new pieces
    Area area;
    std::string words;            // of all its pieces
    std::vector<uint64_t> labels; // of this area, to count equal ones
    uint64_t bench = 0;
    int areaNumber = 0;

    // What was seen last, and what is seen now.
    std::vector<Spot> spots, nextSpots;
    std::vector<Area> areas, nextAreas;

    // Pointers.
    struct Press {
        int pointer;
        uint64_t id;
        Vec2 last;
    };
    struct Move {
        uint64_t id;
        float pixels;
    };
    std::vector<Press> presses;
    std::vector<uint64_t> clicks;
    std::vector<Move> scrolls;
    Vec2 mouse;
    void PressAt(int pointer, Vec2);
    void ReleaseAt(int pointer, Vec2);
    void MovePress(int pointer, Vec2);
    const Spot* SpotAt(Vec2, bool scrolls) const;
    bool IsPressed(uint64_t id) const;

    // The text being edited.
    TextEditor editor;
    uint64_t editing = 0;
    bool editingSeen = false, editorEmpty = false;
    void StopEditing();
};
