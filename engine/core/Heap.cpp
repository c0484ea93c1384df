#include "engine/core/Heap.h"

#include <fstream>
#include <malloc.h>
#include <unistd.h>

static int trims = 0;

int64_t Heap::InUse()
{
    const auto heap = mallinfo2();
    return int64_t(heap.uordblks + heap.hblkhd);
}

int64_t Heap::Reserved()
{
    const auto heap = mallinfo2();
    return int64_t(heap.arena + heap.hblkhd);
}

int64_t Heap::Resident()
{
    int64_t mapped = 0, resident = 0; // pages
    std::ifstream("/proc/self/statm") >> mapped >> resident;
    return resident * sysconf(_SC_PAGESIZE);
}

void Heap::Trim()
{
#ifdef __GLIBC__
    malloc_trim(0);
#else
    mallopt(M_PURGE, 0);
#endif
    ++trims;
}

int Heap::TrimCount() { return trims; }
