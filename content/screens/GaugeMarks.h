#pragma once
#include "engine/ui/Graphic.h"

class VOKA_UI_ModernDashboard;

// The lines between a gauge's numbers and its red zone, as the vehicle's engine needs them.
class GaugeMarks : public Graphic {
public:
    Ref<VOKA_UI_ModernDashboard> dashboard;
    float radius = 100; // units, outer end of the lines
    float longLine = 14, shortLine = 7, width = 2.5f;
    float redWidth = 4; // of the arc outside the lines; 0 none
    Colour colour{1, 1, 1, 0.75f};

    void AfterFrame() override;
    void Build(UiMesh& mesh) override;

    FIELDS(Graphic, dashboard, radius, longLine, shortLine, width, redWidth, colour)

private:
    void Line(UiMesh& mesh, Vec2 from, Vec2 to, float width, Colour colour) const;
    float builtFor = 0; // RPM
};
