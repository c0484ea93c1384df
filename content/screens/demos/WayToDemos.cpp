#include "content/screens/demos/WayToDemos.h"
#include "engine/core/Node.h"
#include "engine/ui/Optional.h"

Ref<Button> WayToDemos::ButtonOnScreen()
{
    for (const Ref<Button>& button : All<Button>())
        if (button->node->name == "Back to the demos") return button;
    return {};
}

void WayToDemos::Enabled()
{
    if (action) Show(action->node, bool(ButtonOnScreen()));
}

void WayToDemos::Leave()
{
    if (const Ref<Button> button = ButtonOnScreen()) button->click.Raise();
}

void AddWayToDemos(Ref<Node> menu, Ref<Button> action)
{
    const Ref<WayToDemos> way = menu->Add<WayToDemos>();
    way->action = action;
    action->click.Add<&WayToDemos::Leave>(way);
}
