#pragma once
#include <string>

class Node;

// Templates "Sedan", "Sport_Coupe", "Offroader" and "Hatchback", the registries that name them, and the scene "Cars"
// that shows all four. "Player Vehicles/Sedan" and so on are the same cars for the game's players. Each has its numbers
// in the file named after it.
void OfferCars();
std::string FaultOfCarFiles(); // one sentence; empty: none

void BuildCar(Node& root); // the one that the root is named after, without a driver
