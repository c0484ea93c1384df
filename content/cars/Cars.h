#pragma once

// Templates "Sedan", "Sport_Coupe", "Offroader" and "Hatchback", the registries that name them, and the scene "Cars"
// that shows all four. Each has its numbers in the file named after it.
void OfferCars();
