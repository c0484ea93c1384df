#pragma once

// Money, scores and condition of the player, news, and what the police and a wreck leave to do.
void AddGameHud();
