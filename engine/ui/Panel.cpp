#include "engine/ui/Panel.h"
#include "engine/input/Screen.h"
#include "engine/ui/PanelLayer.h"

Panel::Panel(PanelLayer& l) : skin(l.skin), layer(l) {}

Vec2 Panel::Size() const { return Vec2{float(Screen::Width()), float(Screen::Height())} / layer.scale; }
void Panel::Scale(float factor) { layer.scale = factor > 0.01f ? factor : 1; }

void Panel::Begin(Area area, const Style& box) { layer.BeginArea(area, box); }
void Panel::End() { layer.EndArea(); }

void Panel::Row() { layer.open = int(&layer.Add(PanelLayer::Kind::Row) - layer.pieces.data()); }
void Panel::EndRow()
{
    if (layer.open > 0 && layer.pieces[size_t(layer.open)].kind == PanelLayer::Kind::Row)
        layer.open = layer.pieces[size_t(layer.open)].parent;
}
void Panel::Space(float gap) { layer.Add(PanelLayer::Kind::Space).extent = {gap, gap}; }
void Panel::Fill() { layer.Add(PanelLayer::Kind::Fill); }

void Panel::Label(std::string_view text, const Style& style, Extent extent)
{
    layer.AddText(PanelLayer::Kind::Label, text, style, extent, enabled);
}

bool Panel::Button(std::string_view text, Extent extent)
{
    const uint64_t id = layer.Identify(text, PanelLayer::Kind::Button);
    layer.AddText(PanelLayer::Kind::Button, text, skin.button, extent, enabled).id = id;
    return enabled && layer.TakeClick(id);
}

bool Panel::Toggle(std::string_view text, bool& on)
{
    const uint64_t id = layer.Identify(text, PanelLayer::Kind::Toggle);
    const bool pressed = enabled && layer.TakeClick(id);
    if (pressed) on = !on;
    PanelLayer::Piece& piece = layer.AddText(PanelLayer::Kind::Toggle, text, skin.label, {}, enabled);
    piece.id = id;
    piece.on = on;
    return pressed;
}

bool Panel::Edit(std::string& text, Extent extent)
{
    const uint64_t id = layer.Identify("", PanelLayer::Kind::Edit);
    const bool changed = enabled && layer.EditText(text, id);
    layer.AddText(PanelLayer::Kind::Edit, text, skin.button, extent, enabled).id = id;
    return changed;
}

void Panel::Scroll(Vec2& position)
{
    const uint64_t id = layer.Identify("", PanelLayer::Kind::Scroll);
    PanelLayer::Piece& piece = layer.Add(PanelLayer::Kind::Scroll);
    piece.scroll = &position;
    piece.id = id;
    layer.open = int(&piece - layer.pieces.data());
}
void Panel::EndScroll()
{
    EndRow();
    if (layer.open > 0 && layer.pieces[size_t(layer.open)].kind == PanelLayer::Kind::Scroll)
        layer.open = layer.pieces[size_t(layer.open)].parent;
}

void Panel::Picture(Ref<Texture> texture, Extent extent)
{
    PanelLayer::Piece& piece = layer.Add(PanelLayer::Kind::Picture);
    piece.picture = texture;
    piece.extent = extent;
}
