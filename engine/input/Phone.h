#pragma once
// What a desktop lacks to be played as a phone: a notch, a sensor that feels tilt.

// From now on the screen has a safe area beside a notch, and the arrow keys tilt the device by up to half a g.
void StandInForPhone();
