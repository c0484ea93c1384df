#include "content/screens/PartMarks.h"
#include "content/screens/Drawing.h"
#include "engine/render/Texture.h"
#include "engine/ui/Build.h"
#include "vehicle/customization/ChosenMark.h"
#include "vehicle/customization/UpgradeItem.h"
#include "vehicle/customization/VOKA_UI_Upgrade.h"

static Ref<Image> NewCover(const char* name, Ref<Node> parent, Colour colour)
{
    const Ref<Image> image = NewDecoration(name, parent, colour);
    image->Rect().Fill();
    return image;
}

static Ref<Sprite> FramePicture()
{
    Drawing frame(32);
    frame.Add([](Vec2 p) { return std::fabs(shape::Rounded(p, {}, {0.9f, 0.9f}, 0.42f)) - 0.09f; });
    const Ref<Sprite> sprite = frame.Finish();
    sprite->borders = {12, 12, 12, 12};
    return sprite;
}

Ref<Node> NewChosenFrame(Ref<Node> button)
{
    static const Ref<Sprite> picture = FramePicture();
    const Ref<Image> frame = NewCover("Chosen", button, looks::accent);
    frame->SetSprite(picture);
    frame->SetKind(ImageKind::Sliced);
    frame->node->SetActive(false);
    return frame->node;
}

void MarkChoice(Button& button) { button.node->Add<ChosenMark>()->mark = NewChosenFrame(button.node); }

void MarkTab(Button& tab, Ref<Node> panel)
{
    const Ref<Image> line = NewCover("Open", tab.node, looks::accent);
    line->SetRadius(2);
    line->Rect().SetAnchors({0, 0}, {1, 0});
    line->Rect().SetOffsetMin({14, 0});
    line->Rect().SetOffsetMax({-14, 4});
    const Ref<ChosenMark> mark = tab.node->Add<ChosenMark>();
    mark->mark = line->node;
    mark->panel = panel;
}

Ref<UiRect> AddLevelBar(VOKA_UI_Upgrade& upgrade, Ref<Node> parent)
{
    const Ref<UiRect> bar = NewRect("Levels", parent);
    NewCover("Track", bar->node, looks::track);
    upgrade.previewFill = NewCover("Next", bar->node, looks::marked);
    upgrade.previewFill->SetFilled(FillKind::Horizontal, FillStart::Left);
    upgrade.levelSlider = bar->node->Add<Slider>();
    upgrade.levelSlider->SetInteractable(false);
    upgrade.levelSlider->fill = &NewCover("Reached", bar->node, looks::accent)->Rect();
    for (int step = 1; step < UpgradeItem::highestLevel; ++step) {
        UiRect& gap = NewCover("Gap", bar->node, looks::sheet)->Rect();
        const float x = float(step) / UpgradeItem::highestLevel;
        gap.SetAnchors({x, 0}, {x, 1});
        gap.SetSizeDelta({4, 0});
    }
    return bar;
}
