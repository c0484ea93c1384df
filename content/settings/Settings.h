#pragma once

void OfferSettings(); // the names of the layers and all settings assets
