#include "vehicle/replay/VOKA_Records.h"
#include "engine/core/Assets.h"
#include "engine/core/Frame.h"
#include "vehicle/replay/VOKA_RecordIO.h"
#include <set>
#include <utility>

static Ref<VOKA_Records> instance;
static bool diskRecordsMerged = false;
static AtStartFunction forgetRecords{[] { instance = {}, diskRecordsMerged = false; }};

Ref<VOKA_Records> VOKA_Records::Instance()
{
    if (!instance) instance = LoadAsset<VOKA_Records>("VOKA_Records");
    if (instance && !std::exchange(diskRecordsMerged, true)) instance->MergeDiskRecords();
    return instance;
}

void VOKA_Records::MergeDiskRecords()
{
    std::set<std::string> known;
    for (const VOKA_Recorder::RecordedClip& clip : records)
        if (!clip.recordName.empty()) known.insert(clip.recordName);
    for (VOKA_Recorder::RecordedClip& clip : VOKA_RecordIO::LoadAll())
        if (clip.recordName.empty() || known.insert(clip.recordName).second) records.push_back(std::move(clip));
}
