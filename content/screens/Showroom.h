#pragma once
#include "vehicle/customization/CustomizationWidget.h"

class VOKA_UI_ModernDashboard;

// Where the player changes the car: it stands still wherever it is, and a camera turns around it.
class Showroom : public CustomizationWidget {
public:
    void Enter();
    void Leave(); // keeps what was chosen

    void Started() override;

    FIELDS(CustomizationWidget)
};

Ref<Showroom> AddShowroom(VOKA_UI_ModernDashboard& dashboard); // after its page
