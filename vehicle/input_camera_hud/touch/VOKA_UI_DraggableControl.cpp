#include "vehicle/input_camera_hud/touch/VOKA_UI_DraggableControl.h"
#include "engine/core/Node.h"
#include "engine/ui/Canvas.h"
#include "vehicle/input_camera_hud/touch/VOKA_UI_MobileLayoutManager.h"

void VOKA_UI_DraggableControl::Initialize(Ref<VOKA_UI_MobileLayoutManager> owner)
{
    manager = owner;
    rectTransformCached = node->Get<UiRect>();
    container = owner && owner->controlsContainer ? owner->controlsContainer
                                                  : Ref(rectTransformCached ? rectTransformCached->Parent() : nullptr);
}

bool VOKA_UI_DraggableControl::IsUsable() const
{
    return manager && manager->IsEditing && rectTransformCached && container;
}

void VOKA_UI_DraggableControl::BeginDrag(PointerEvent& event)
{
    if (!IsUsable()) return;
    const Vec3 place = node->LocalPosition();
    Vec2 point;
    grabOffset =
        PointIn(*container, event.position, event.pressCamera, point) ? Vec2{place.x, place.y} - point : Vec2{};
}

void VOKA_UI_DraggableControl::Drag(PointerEvent& event)
{
    Vec2 point;
    if (IsUsable() && PointIn(*container, event.position, event.pressCamera, point))
        manager->DragTo(rectTransformCached, point + grabOffset);
}

void VOKA_UI_DraggableControl::EndDrag(PointerEvent&)
{
    if (IsUsable()) manager->CommitDrag(rectTransformCached);
}
