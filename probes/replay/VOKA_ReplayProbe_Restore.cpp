// Putting the live world back, in an order in which no step undoes an earlier one.
#include "probes/replay/Obstacles.h"
#include "probes/replay/RecordingGates.h"
#include "probes/replay/RestoreSample.h"
#include "probes/replay/ScriptedDriver.h"

void VOKA_ReplayProbe::RestoreAll()
{
    if (VOKA_ReplayDirector::IsActive && director) director->StopReplay();

    Gates<ScriptedDriver>().CountImpacts(false);
    Gates<RestoreSample>().Cancel();
    Gates<Obstacles>().RemoveAll();
    changed.PutBack(); // the car's own driver, the director's settings
    Gates<ScriptedDriver>().ReleaseControl();
    Gates<RecordingGates>().Restore();
    if (directorProvisionedByUs) ReplayGates::Remove(director);
}
