#pragma once

// The canvas over the game: dashboard, damage, options, photo panel, touch controls.
void AddHud();
