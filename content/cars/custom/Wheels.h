#pragma once
#include <span>

// The wheels that any car can wear, in the order of stored choices.
std::span<const char* const> WheelNames();
void OfferWheels(); // their templates, and "VOKA_ChangableWheels"
