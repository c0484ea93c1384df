#include "content/Content.h"

void OfferContent() { OfferSettings(); }

std::string FirstScene() { return "Town"; }
