#pragma once

struct btDbvt;

// Arranges the leaves of a tree of boxes anew, so that a search meets few nodes. The library fills its tree of resting
// things one by one, and the first few large ones (ground, hills) then spoil every branch.
void Rearrange(btDbvt& tree);
