#include "vehicle/input_camera_hud/touch/VOKA_UI_MobileSafeArea.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "engine/ui/UiRect.h"

void VOKA_UI_MobileSafeArea::CaptureAuthored()
{
    if (!rectTransformCached) rectTransformCached = node->Get<UiRect>();
    if (!rectTransformCached || authoredCaptured) return;
    authoredOffsetMin = rectTransformCached->OffsetMin();
    authoredOffsetMax = rectTransformCached->OffsetMax();
    authoredCaptured = true;
}

static bool Equal(const Area& a, const Area& b)
{
    return a.x == b.x && a.y == b.y && a.width == b.width && a.height == b.height;
}

static Area Shrunk(Area area, float padding)
{
    if (padding <= 0) return area;
    const float x = std::min(padding, std::max(0.f, (area.width - 1) * 0.5f));
    const float y = std::min(padding, std::max(0.f, (area.height - 1) * 0.5f));
    return {area.x + x, area.y + y, area.width - 2 * x, area.height - 2 * y};
}

void VOKA_UI_MobileSafeArea::Apply(bool force)
{
    CaptureAuthored();
    if (!rectTransformCached) return;
    const Area safe = Screen::SafeArea();
    const Vec2 screen{float(Screen::Width()), float(Screen::Height())};
    const Orientation turned = Screen::Turned();
    const bool sameScreen = screen.x == lastScreenSize.x && screen.y == lastScreenSize.y && turned == lastOrientation;
    if (!force && applied && sameScreen && Equal(safe, lastSafeArea)) return;
    if (screen.x < 1 || screen.y < 1) return;

    const bool known = safe.width > 0 && safe.height > 0;
    const Area area = Shrunk(known ? safe : Area{0, 0, screen.x, screen.y}, extraPadding);
    Vec2 low{0, 0}, high{1, 1};
    if (applyHorizontal) low.x = Clamp01(area.x / screen.x), high.x = Clamp01((area.x + area.width) / screen.x);
    if (applyVertical) low.y = Clamp01(area.y / screen.y), high.y = Clamp01((area.y + area.height) / screen.y);
    if (low.x >= high.x || low.y >= high.y) return;

    rectTransformCached->SetAnchors(low, high);
    rectTransformCached->SetOffsetMin(authoredOffsetMin);
    rectTransformCached->SetOffsetMax(authoredOffsetMax);
    lastSafeArea = safe;
    lastScreenSize = screen;
    lastOrientation = turned;
    applied = true;
}
