#include "engine/ui/Layout.h"
#include "engine/core/Frame.h"
#include "engine/ui/TextGraphic.h"
#include "engine/ui/UiLayout.h"
#include <algorithm>

namespace {
const AtStartFunction finishLayout{[] { UiLayout::Run(); }};

// Calls f(UiRect&) for each child that takes room.
template<class F> void EachChild(const UiRect& rect, F f)
{
    for (int i = 0; i < rect.node->ChildCount(); ++i) {
        Node& child = *rect.node->Child(i);
        if (!child.OwnActive()) continue;
        if (UiRect* r = UiRect::Of(child)) f(*r);
    }
}

bool Works(Ref<Stack> stack) { return stack && stack->IsEnabled(); }
bool Works(Ref<FitHeight> fit) { return fit && fit->IsEnabled(); }

// How much of what lies above the minima has to go, 0 to 1.
float Shortfall(float room, float wanted, float minima)
{
    return wanted > room && wanted > minima ? std::min(1.f, (wanted - room) / (wanted - minima)) : 0;
}
} // namespace

Stack::Stack() { UiRect::Of(*node)->parts.stack = this; }
void Stack::MarkChanged() { UiLayout::WantsChanged(*UiRect::Of(*node)); }

LayoutHint::LayoutHint() { UiRect::Of(*node)->parts.hint = this; }
void LayoutHint::SetMin(float w, float h)
{
    if (w == minWidth && h == minHeight) return;
    minWidth = w, minHeight = h;
    UiLayout::HintChanged(*UiRect::Of(*node));
}
void LayoutHint::SetPreferred(float w, float h)
{
    if (w == width && h == height) return;
    width = w, height = h;
    UiLayout::HintChanged(*UiRect::Of(*node));
}

FitHeight::FitHeight() { UiRect::Of(*node)->parts.fit = this; }
void FitHeight::Enabled() { UiLayout::WantsChanged(*UiRect::Of(*node)); }

void LayoutNow() { UiLayout::Run(); }

// ---- what has to be laid out anew ----

bool UiLayout::TakesPart(const UiRect& rect)
{
    const UiRect* parent = rect.Parent();
    return Works(rect.parts.stack) || Works(rect.parts.fit) || (parent && Works(parent->parts.stack));
}

bool UiLayout::DependsOnContent(const UiRect& rect)
{
    if (Works(rect.parts.fit)) return true;
    const UiRect* parent = rect.Parent();
    if (!parent || !Works(parent->parts.stack)) return false;
    const Stack& stack = *parent->parts.stack;
    const bool vertical = stack.axis == Axis::Vertical;
    const bool fixedWidth = rect.parts.hint && rect.parts.hint->Width() >= 0;
    const bool fixedHeight = rect.parts.hint && rect.parts.hint->Height() >= 0;
    const bool width = stack.controlWidth && !fixedWidth && (!vertical || !stack.expandWidth);
    const bool height = stack.controlHeight && !fixedHeight && (vertical || !stack.expandHeight);
    return width || height;
}

void UiLayout::Add(UiRect& rect)
{
    if (rect.pending) return;
    rect.pending = true;
    waiting.push_back(&rect);
}

void UiLayout::WantsChanged(UiRect& changed)
{
    if (!TakesPart(changed)) return;
    for (UiRect* rect = &changed;;) {
        rect->wants.widthKnown = rect->wants.heightKnown = false;
        rect->dirty = true;
        UiRect* parent = rect->Parent();
        if (!parent || !Works(parent->parts.stack) || !DependsOnContent(*rect)) return Add(*rect);
        rect = parent;
    }
}

void UiLayout::HintChanged(UiRect& rect)
{
    rect.wants.widthKnown = rect.wants.heightKnown = false;
    ChildChanged(rect.node->Parent());
}

void UiLayout::ForgetWants(UiRect& rect)
{
    rect.wants.widthKnown = rect.wants.heightKnown = false;
    if (Works(rect.parts.stack) || Works(rect.parts.fit)) {
        rect.dirty = true;
        Add(rect);
    }
    for (int i = 0; i < rect.node->ChildCount(); ++i)
        if (UiRect* child = UiRect::Of(*rect.node->Child(i))) ForgetWants(*child);
}

void UiLayout::ChildChanged(Ref<Node> parent)
{
    if (running || !parent) return;
    UiRect* rect = UiRect::Of(*parent);
    if (rect && Works(rect->parts.stack)) WantsChanged(*rect);
}

void UiLayout::Resized(UiRect& rect)
{
    if (!Works(rect.parts.stack) && !Works(rect.parts.fit)) return;
    rect.dirty = true;
    Add(rect);
}

void UiLayout::Run()
{
    if (running) return;
    running = true;
    for (size_t i = 0; i < waiting.size(); ++i) { // grows while rectangles get new sizes
        const Ref<UiRect> rect = waiting[i];
        if (!rect) continue;
        rect->pending = false;
        if (rect->dirty) Arrange(*rect);
    }
    waiting.clear();
    running = false;
}

// ---- what contents want ----

void UiLayout::WantWidth(UiRect& rect)
{
    UiRect::Wants& wants = rect.wants;
    if (wants.widthKnown) return;
    wants.widthKnown = true;
    wants.width = wants.minWidth = 0;
    if (Works(rect.parts.stack)) {
        const Stack& stack = *rect.parts.stack;
        const bool along = stack.axis == Axis::Horizontal;
        int count = 0;
        EachChild(rect, [&](UiRect& child) {
            float width = child.size.x, min = width;
            if (stack.controlWidth) {
                WantWidth(child);
                width = child.wants.width;
                min = child.wants.minWidth;
            }
            wants.width = along ? wants.width + width : std::max(wants.width, width);
            wants.minWidth = along ? wants.minWidth + min : std::max(wants.minWidth, min);
            ++count;
        });
        const float extra = 2 * stack.margin + (along ? stack.spacing * float(std::max(0, count - 1)) : 0);
        wants.width += extra;
        wants.minWidth += extra;
    } else if (const auto text = rect.parts.graphic.As<TextGraphic>()) wants.width = text->PreferredWidth();
    if (const Ref<LayoutHint> hint = rect.parts.hint) {
        if (hint->MinWidth() > 0) wants.minWidth = hint->MinWidth();
        if (hint->Width() >= 0) wants.width = hint->Width();
    }
    wants.width = std::max(wants.width, wants.minWidth);
}

void UiLayout::WantHeight(UiRect& rect, float width)
{
    UiRect::Wants& wants = rect.wants;
    if (wants.heightKnown && wants.heightAt == width) return;
    wants.heightKnown = true;
    wants.heightAt = width;
    wants.height = wants.minHeight = 0;
    const bool fixedHeight = rect.parts.hint && rect.parts.hint->Height() >= 0;
    if (fixedHeight) { // no need to look inside
    } else if (Works(rect.parts.stack)) {
        const Stack& stack = *rect.parts.stack;
        const bool along = stack.axis == Axis::Vertical;
        const float inner = width - 2 * stack.margin;
        float room = inner, wanted = 0, minima = 0; // of the widths, in a horizontal stack
        int count = 0;
        EachChild(rect, [&](UiRect& child) {
            WantWidth(child);
            ++count;
            wanted += child.wants.width;
            minima += child.wants.minWidth;
        });
        room -= stack.spacing * float(std::max(0, count - 1));
        const float missing = Shortfall(room, wanted, minima);
        const float share = stack.expandWidth && count ? std::max(0.f, room - wanted) / float(count) : 0;
        EachChild(rect, [&](UiRect& child) {
            float childWidth = child.size.x;
            if (stack.controlWidth) {
                if (along) childWidth = stack.expandWidth ? inner : child.wants.width;
                else childWidth = child.wants.width - (child.wants.width - child.wants.minWidth) * missing + share;
            }
            float height = OwnHeight(child, childWidth), min = height;
            if (stack.controlHeight) {
                WantHeight(child, childWidth);
                height = child.wants.height;
                min = child.wants.minHeight;
            }
            wants.height = along ? wants.height + height : std::max(wants.height, height);
            wants.minHeight = along ? wants.minHeight + min : std::max(wants.minHeight, min);
        });
        const float extra = 2 * stack.margin + (along ? stack.spacing * float(std::max(0, count - 1)) : 0);
        wants.height += extra;
        wants.minHeight += extra;
    } else if (const auto text = rect.parts.graphic.As<TextGraphic>()) wants.height = text->HeightAt(width);
    if (const Ref<LayoutHint> hint = rect.parts.hint) {
        if (hint->MinHeight() > 0) wants.minHeight = hint->MinHeight();
        if (hint->Height() >= 0) wants.height = hint->Height();
    }
    wants.height = std::max(wants.height, wants.minHeight);
}

float UiLayout::OwnHeight(UiRect& rect, float width) // where the stack leaves it alone
{
    if (!Works(rect.parts.fit)) return rect.size.y;
    WantHeight(rect, width);
    return rect.wants.height;
}

// ---- places ----

void UiLayout::FitToContent(UiRect& rect)
{
    const UiRect* parent = rect.Parent();
    if (parent && Works(parent->parts.stack) && parent->parts.stack->controlHeight) return;
    WantHeight(rect, rect.size.x);
    const float between = parent ? parent->size.y * (rect.anchorMax.y - rect.anchorMin.y) : 0;
    if (rect.size.y == rect.wants.height) return;
    rect.sizeDelta.y = rect.wants.height - between;
    rect.Place();
}

void UiLayout::Drive(UiRect& rect, float x, float y, float width, float height) // x, y of the top left corner
{
    rect.anchorMin = rect.anchorMax = {0, 1};
    rect.sizeDelta = {width, height};
    rect.anchoredPosition = {x + rect.pivot.x * width, y - (1 - rect.pivot.y) * height};
    rect.wasPlaced = false; // whatever was written there does not count
    rect.Place();
}

void UiLayout::Arrange(UiRect& rect)
{
    rect.dirty = false;
    if (!rect.current) rect.Place();
    if (Works(rect.parts.fit)) FitToContent(rect);
    rect.dirty = false;
    if (Works(rect.parts.stack)) ArrangeChildren(rect, *rect.parts.stack);
}

void UiLayout::ArrangeChildren(UiRect& rect, Stack& stack)
{
    ++arranged;
    const bool vertical = stack.axis == Axis::Vertical;
    const Vec2 inner = rect.size - Vec2{2 * stack.margin, 2 * stack.margin};
    int count = 0;
    Vec2 wanted, minima;
    // Widths first: wrapped text needs them.
    EachChild(rect, [&](UiRect& child) {
        if (!child.current) child.Place();
        ++count;
        float width = child.size.x, min = width;
        if (stack.controlWidth) {
            WantWidth(child);
            width = child.wants.width;
            min = child.wants.minWidth;
        }
        wanted.x += width;
        minima.x += min;
    });
    if (count == 0) return;
    const float gaps = stack.spacing * float(count - 1);
    const float roomX = inner.x - gaps, missingX = Shortfall(roomX, wanted.x, minima.x);
    const float shareX = !vertical && stack.expandWidth ? std::max(0.f, roomX - wanted.x) / float(count) : 0;
    const auto widthOf = [&](const UiRect& child) {
        if (!stack.controlWidth) return child.size.x;
        if (vertical) return stack.expandWidth ? inner.x : child.wants.width;
        return child.wants.width - (child.wants.width - child.wants.minWidth) * missingX + shareX;
    };
    EachChild(rect, [&](UiRect& child) {
        const float width = widthOf(child);
        float height = OwnHeight(child, width), min = height;
        if (stack.controlHeight) {
            WantHeight(child, width);
            height = child.wants.height;
            min = child.wants.minHeight;
        }
        wanted.y += height;
        minima.y += min;
    });
    const float roomY = inner.y - gaps, missingY = Shortfall(roomY, wanted.y, minima.y);
    const float shareY = vertical && stack.expandHeight ? std::max(0.f, roomY - wanted.y) / float(count) : 0;

    Vec2 corner{stack.margin, -stack.margin};
    EachChild(rect, [&](UiRect& child) {
        const float width = widthOf(child);
        float height = OwnHeight(child, width);
        if (stack.controlHeight) {
            if (!vertical) height = stack.expandHeight ? inner.y : child.wants.height;
            else height = child.wants.height - (child.wants.height - child.wants.minHeight) * missingY + shareY;
        }
        Drive(child, corner.x, corner.y, width, height);
        if (child.dirty) Arrange(child);
        if (vertical) corner.y -= height + stack.spacing + (stack.controlHeight ? 0 : shareY);
        else corner.x += width + stack.spacing + (stack.controlWidth ? 0 : shareX);
    });
}
