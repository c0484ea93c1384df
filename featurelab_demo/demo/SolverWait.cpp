#include "featurelab_demo/demo/SolverWait.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/core/NumberText.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/damage/VOKA_DeformationSolver.h"

SolverWait::SolverWait(Ref<VOKA_CarController> vehicle, float seconds, Pace pace)
    : solver(SolverOf(vehicle)), timeout(std::max(1.f, seconds)), deadline(Clock::RealTime() + timeout)
{
    if (pace == Pace::Usual || !solver || !solver->IsActiveAndEnabled()) return;
    hurried = solver;
    usualPace = std::exchange(solver->islandsPerBuildStep, 0);
}

SolverWait::~SolverWait()
{
    if (hurried) hurried->islandsPerBuildStep = usualPace;
}

Ref<VOKA_DeformationSolver> SolverWait::SolverOf(Ref<VOKA_CarController> vehicle)
{
    return vehicle ? vehicle->node->InTree<VOKA_DeformationSolver>(Which::All) : nullptr;
}

bool SolverWait::GoesOn() const { return Unfinished() && Clock::RealTime() < deadline; }
bool SolverWait::Unfinished() const { return solver && solver->IsActiveAndEnabled() && !solver->IslandsBuilt(); }
std::string SolverWait::TimeoutText() const { return Fixed(timeout, 1); }
