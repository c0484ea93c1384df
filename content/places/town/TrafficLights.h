#pragma once
#include "content/places/Places.h"
#include "engine/core/Object.h"

class HiddenThings;
class StreetMap;

void OfferTrafficLight(); // the template "Traffic_Light"

// One for each street that comes to a busy junction.
void BuildTrafficLights(const StreetMap&, Daytime, Ref<HiddenThings>);
