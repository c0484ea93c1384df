#include "game/multiplayer/CallRights.h"
#include "engine/core/NumberText.h"
#include "engine/net/Client.h"
#include "game/core/TARV.h"

bool Rightful(bool hasTheRight, const MessageInfo& info, std::string_view call)
{
    if (!hasTheRight)
        TARV::DebugLogWarning(Format("Dropped {0}: player {1} has no right to it.", std::string(call), info.number));
    return hasTheRight;
}

bool SentByMaster(const MessageInfo& info, std::string_view call)
{
    return Rightful(Net().FromMaster(info), info, call);
}

bool SentByOwner(Ref<NetView> view, const MessageInfo& info, std::string_view call)
{
    const Player* owner = view ? view->Owner() : nullptr;
    return Rightful(owner ? owner->number == info.number : Net().FromMaster(info), info, call);
}

bool SentByPlayer(int actorNumber, const MessageInfo& info, std::string_view call)
{
    return Rightful(info.number == actorNumber, info, call);
}
