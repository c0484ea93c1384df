#pragma once

// Scenes to drive in, and what every one of them has.
enum class Daytime { Day, Night };

void BuildTestField();                // "Test field": flat and free, for measuring cars
void BuildTownByDay();                // "Town"
void BuildTownAtNight();              // "Town at night"
