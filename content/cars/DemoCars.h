#pragma once

// The cars of the demo scenes, the lab and the benches: each of PlayerCars.h, its twin for rooms ("Sedan_Realtime"),
// the registries that list them, and "Hatchback_Recorder", whose replay key belongs to the older recorder.
void OfferDemoCars();
