#pragma once
#include "engine/render/AuthorDrawing.h"
#include "traffic_ai/driver/VOKA_AIBrakeZone.h"
#include <vector>

// The brake zones of a path: those below its object. It hides them from rays.
class VOKA_AIBrakeZonesContainer : public VOKA_GenericComponent, public ForAuthors {
public:
    std::vector<Ref<VOKA_AIBrakeZone>> brakeZones;

    void GetAllBrakeZones();

    void Created() override;
    void DrawForAuthors(AuthorDrawing&) override;

    FIELDS(VOKA_GenericComponent, brakeZones)
};
