#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"

// A loose thing that rests until the body of a vehicle hits it. Wheels pass through.
class VOKA_Prop : public VOKA_GenericComponent {
public:
    float destroyAfterCollision = 3; // s after a hard hit; 0 or less: never

    void Created() override;
    void Enabled() override;
    void ContactBegan(const Contact& collision) override;
    void SetDefaults() override;

    FIELDS(VOKA_GenericComponent, destroyAfterCollision)

private:
    void TakeLayer(Ref<VOKA_Settings> settings);
    void IgnoreWheels();
};
