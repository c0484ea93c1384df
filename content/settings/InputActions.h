#pragma once

void OfferInputActions(); // "VOKA_InputActions": the player's controls and their default keys
