#pragma once
// Who may send a remote call. Each test warns when it fails; the handler then does nothing.
#include "engine/core/Object.h"

#include <string_view>

class NetView;
struct MessageInfo;

bool SentByMaster(const MessageInfo&, std::string_view call); // the one before counts for a moment after a switch
bool SentByOwner(Ref<NetView>, const MessageInfo&, std::string_view call);
bool SentByPlayer(int actorNumber, const MessageInfo&, std::string_view call);
bool Rightful(bool hasTheRight, const MessageInfo&, std::string_view call); // for any other rule
