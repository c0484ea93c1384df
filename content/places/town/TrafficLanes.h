#pragma once

class StreetMap;

// The lanes that traffic follows, from street to street through the junctions. Below the node "NIVO_Lanes".
void BuildTrafficLanes(const StreetMap&);
