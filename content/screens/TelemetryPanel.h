#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

void OfferTelemetry(); // template "VOKA_Telemetry"

// Drop-down: the developer's read-out off or on.
class TelemetrySwitch : public Component {
public:
    void Show(int on);
    void Enabled() override;

    FIELDS(Component)
};
