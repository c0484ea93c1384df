#pragma once

void OfferVehicleSettings(); // "VOKA_Settings": options of all cars and their handling presets
