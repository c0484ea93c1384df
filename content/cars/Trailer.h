#pragma once

// Template "Trailer": a box on two wheels that any of the cars tows. Reverse to its coupling and it hangs on.
void OfferTrailer();
