#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

void OfferTelemetry(); // template "VOKA_Telemetry"

// Switch: the developer's read-out off or on.
class TelemetrySwitch : public Component {
public:
    void Show(bool on);
    void Enabled() override;

    FIELDS(Component)
};
