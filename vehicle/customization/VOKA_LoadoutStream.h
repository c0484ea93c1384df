#pragma once
class StreamReader;
class StreamWriter;
struct VOKA_CustomizationLoadout;

// A loadout as other players receive it: 46 values in a fixed order.
void WriteLoadout(StreamWriter& out, const VOKA_CustomizationLoadout& loadout);

// What comes from outside is checked: a record of another length is dropped (false, and the loadout stays), levels and
// suspension values are limited to what a car can bear. Numbers that are not finite never get here.
bool ReadLoadout(StreamReader& in, VOKA_CustomizationLoadout& loadout);
