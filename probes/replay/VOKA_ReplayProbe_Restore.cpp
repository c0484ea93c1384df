// Putting the live world back, in an order in which no step undoes an earlier one.
#include "probes/replay/CameraOwnershipGates.h"
#include "probes/replay/ClipFileGates.h"
#include "probes/replay/ClipPlaybackGates.h"
#include "probes/replay/DamageBaseGates.h"
#include "probes/replay/IsolationGates.h"
#include "probes/replay/Obstacles.h"
#include "probes/replay/PanelGates.h"
#include "probes/replay/RecordingGates.h"
#include "probes/replay/RestoreGates.h"
#include "probes/replay/RestoreSample.h"
#include "probes/replay/ScriptedDriver.h"
#include "probes/replay/SeveralCars.h"
#include "probes/replay/ShotGates.h"
#include "probes/replay/SlowMotionGates.h"

void VOKA_ReplayProbe::RestoreAll()
{
    if (VOKA_ReplayDirector::IsActive && director) director->StopReplay();

    Gates<PanelGates>().RestoreUISection();
    Gates<SeveralCars>().RestoreTask12Section();
    Gates<CameraOwnershipGates>().Restore();
    Gates<CameraDrive>().Restore();
    Gates<ShotGates>().Restore();
    Gates<SlowMotionGates>().Restore();
    Gates<ClipPlaybackGates>().Restore();
    Gates<ClipFileGates>().DeleteProbeClipFiles();
    Gates<ScriptedDriver>().CountImpacts(false);
    Gates<RestoreSample>().Cancel();
    Gates<DamageBaseGates>().Restore();
    Gates<RestoreGates>().Restore();
    Gates<IsolationGates>().Restore();
    Gates<Obstacles>().RemoveAll();
    changed.PutBack(); // the car's own driver, the director's settings
    Gates<ScriptedDriver>().ReleaseControl();
    Gates<RecordingGates>().Restore();
    if (directorProvisionedByUs) ReplayGates::Remove(director);
}
