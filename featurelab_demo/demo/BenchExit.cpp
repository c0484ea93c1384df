#include "featurelab_demo/demo/BenchExit.h"
#include "engine/core/Node.h"
#include "engine/ui/Panel.h"
#include "engine/ui/ScreenPart.h"
#include "featurelab_demo/demo/VOKA_DemoAIO.h"
#include "featurelab_demo/demo/VOKA_DemoScenes.h"

void BenchExit::Started() { AddScreenPart(node, ScreenRole::Hud)->menuKey.Add<&BenchExit::Leave>(this); }

void BenchExit::Leave()
{
    if (const Ref<VOKA_DemoAIO> menu = VOKA_DemoAIO::Instance)
        menu->LoadScene(VOKA_DemoScenes::Instance()->path_city_AIO);
}

void BenchExit::DrawPanel(Panel& panel)
{
    const Ref<VOKA_DemoAIO> menu = VOKA_DemoAIO::Instance;
    if (!menu) return;
    menu->back->SetActive(false);
    panel.Begin({panel.Size().x - 130, 14, 110, 30}, {});
    const bool pressed = panel.Button("Demos", {0, 30});
    panel.End();
    if (pressed) Leave();
}
