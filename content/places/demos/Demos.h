#pragma once
#include "content/places/Places.h"

// Small scenes that show one thing each, and the menu "Demos" that leads to them.
void OfferDemos();

void BuildDemoMenu();
// In the town, without the game's money and missions
void BuildCityDemo();
void BuildCarSelectionDemo();
void BuildTrafficDemo();
void BuildAIDemo();
void BuildOnlineLobby();
void BuildOnlineCity();
// On the test field
void BuildDamageDemo();
void BuildTransportDemo();
void BuildCustomizationDemo();
void BuildReplayDemo();
void BuildTouchDemo();
void BuildSpawnExample();
void BuildInputsExample();
