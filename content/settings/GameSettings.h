#pragma once

// "TARV_Settings" and "TARV_PlayerVehicles", and the mission that counts while there is no other.
void OfferGameSettings();
