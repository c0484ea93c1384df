#include "vehicle/effects/VOKA_LightConeBudget.h"
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/math/Numbers.h"
#include "vehicle/effects/VOKA_LightConeMath.h"

std::array<float, VOKA_LightConeBudget::Capacity> VOKA_LightConeBudget::_distances;
int VOKA_LightConeBudget::_count = 0;
int VOKA_LightConeBudget::_maxVehicles = DefaultMaxVehicles;
int64_t VOKA_LightConeBudget::_frame = -1;
float VOKA_LightConeBudget::_cutoff = infinity;

static AtStartFunction resetBudget{[] { VOKA_LightConeBudget::ResetStatics(); }};

void VOKA_LightConeBudget::Report(float distance)
{
    if (const int64_t now = int64_t(Clock::frame); now != _frame) {
        _cutoff = VOKA_LightConeMath::CutoffDistance({_distances.data(), size_t(_count)}, _maxVehicles);
        _count = 0;
        _frame = now;
    }
    if (_count < Capacity) _distances[size_t(_count++)] = distance;
}

void VOKA_LightConeBudget::Reset()
{
    _cutoff = infinity;
    _count = 0;
    _frame = -1;
}

void VOKA_LightConeBudget::ResetStatics()
{
    Reset();
    _maxVehicles = DefaultMaxVehicles;
}
