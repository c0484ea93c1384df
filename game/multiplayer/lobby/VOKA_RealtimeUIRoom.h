#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include <string>

class TextGraphic;

// One room in the list of the sample lobby.
class VOKA_RealtimeUIRoom : public Component {
public:
    std::string roomNameString;
    Ref<TextGraphic> roomName, maxPlayers;

    void Check(const std::string& name, std::string_view players);
    void JoinRoom();

    FIELDS(Component, roomNameString, roomName, maxPlayers)
};
