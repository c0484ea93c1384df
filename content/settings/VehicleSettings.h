#pragma once
#include <string>

void OfferVehicleSettings();              // "VOKA_Settings": options of all cars and their handling presets
std::string FaultOfVehicleSettingsFile(); // one sentence; empty: none
