#include "game/devtools/AuthorsView.h"
#include "engine/core/Node.h"
#include "engine/render/AuthorDrawing.h"
#include "engine/render/Camera.h"
#include "engine/render/Painter.h"
#include "game/multiplayer/NIVO_CarControllerRealtimeSync.h"

Box AuthorsView::WorldBounds() const
{
    const Ref<Camera> camera = Camera::Main();
    return Box::Around(camera ? camera->node->Position() : Vec3{}, Vec3::One());
}

void AuthorsView::Paint(Painter& painter)
{
    AuthorDrawing drawing(painter);
    for (const Ref<ForAuthors>& shown : All<ForAuthors>()) shown->DrawForAuthors(drawing);
}

void AuthorsView::ShowSyncTiers(bool on)
{
    for (const auto& sync : All<NIVO_CarControllerRealtimeSync>(Which::All)) sync->showSyncTierDebug = on;
}
