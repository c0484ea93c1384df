#pragma once
#include "content/places/Places.h"
#include "engine/core/Object.h"
#include "engine/math/Vec.h"

class HiddenThings;
class StreetMap;

// Lanes with turns at every junction, traffic lights where wide streets meet others, and the cars' spawner.
void BuildTraffic(const StreetMap&, Daytime, Ref<HiddenThings>);
void AddNoSpawnZone(Vec3 middle); // no traffic car appears there
