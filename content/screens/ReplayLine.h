#pragma once

// For scenes without the replay's panel: while one plays, a line says how it ends.
void AddReplayLine();
