#include "app/LoadingScreen.h"
#include "content/screens/LoadingPicture.h"
#include "engine/core/Scene.h"
#include "engine/render/Render.h"
#include "engine/ui/Canvas.h"

static void ShowPicture(const Scene& scene)
{
    const Ref<Canvas> canvas = NewCanvas("Loading");
    canvas->order = 10000;
    NewLoadingPicture(canvas->node, "Loading " + scene.name + "...");
    Canvas::FitAll();
    LayoutNow();
    Render::ShowInterfaceNow();
    DestroyNow(canvas->node);
}

void ShowPictureWhileLoading() { sceneOpening.Add<&ShowPicture>(); }
