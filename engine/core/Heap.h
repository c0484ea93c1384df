#pragma once
// The program's memory as the C library and the system see it. For read-outs: each call walks the library's lists.
#include <cstdint>

namespace Heap {
int64_t InUse();    // bytes handed out and not yet given back
int64_t Reserved(); // bytes that the library has taken from the system
int64_t Resident(); // bytes of the whole program in the machine's memory, code and driver included

void Trim(); // gives what is free back to the system
int TrimCount();

inline double Megabytes(int64_t bytes) { return double(bytes) / (1024 * 1024); }
} // namespace Heap
