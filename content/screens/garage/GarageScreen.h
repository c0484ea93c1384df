#pragma once

// All that lies over the garage: the player's name and money, the shown car's figures, and the panels to choose and buy
// a car, change it, and start.
void AddGarageScreen();
