#pragma once
#include "engine/ui/Graphic.h"

// The town from afar, as a drawing that fills its rectangle: sky, three rows of houses, a road.
class Skyline : public Graphic {
public:
    enum class Hour { Day, Dusk, Night };
    Hour hour = Hour::Dusk;

    void Build(UiMesh&) override;

    FIELDS(Graphic, hour)
};

Ref<Skyline> NewSkyline(Ref<Node> parent, Skyline::Hour); // covers its parent
