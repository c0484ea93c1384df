#pragma once

// Cars with a driver of the game's own, "AI Vehicles/...": racers that follow the scene's path, and the police car.
void OfferDrivenCars();
