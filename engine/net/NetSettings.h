#pragma once
// Where the room servers are, and which game this is to them.
#include "engine/core/Assets.h"
#include "engine/net/Regions.h"
#include "engine/net/Transport.h"

class NetSettings : public Asset {
public:
    struct Region {
        std::string code; // of netRegions
        std::string host = "127.0.0.1";
        int port = usualServicePort;
        FIELDS(void, code, host, port)
    };
    std::string applicationId; // a GUID; rooms of different ones never meet
    std::string fixedRegion;   // empty: the one that answers soonest
    std::vector<Region> regions;
    std::vector<std::string> scenes; // paths: a room's master leads the others only there; none: anywhere

    static Ref<NetSettings> Instance() { return LoadAsset<NetSettings>("NetSettings"); }
    static bool Configured() { return Instance() && IsApplicationId(Instance()->applicationId); }
    inline static std::string server; // --server: this address in place of all others

    void ListFields(FieldList& list) const override
    {
        list.Add("applicationId", applicationId), list.Add("fixedRegion", fixedRegion), list.Add("regions", regions);
        list.Add("scenes", scenes);
    }
};
