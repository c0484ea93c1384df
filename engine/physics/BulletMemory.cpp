// A pool under Bullet: after the first seconds of play its steps and queries ask the system for nothing.
#include <LinearMath/btAlignedAllocator.h>
#include <bit>
#include <cstdlib>

namespace {
constexpr size_t headerBytes = 64; // keeps the alignment that Bullet may ask for
constexpr size_t largestPooled = 1 << 20;

struct Header {
    Header* next;
    void* block; // what the system gave
    int sizeClass;
};
Header* unused[32]; // by size class: blocks of 2^n bytes

void* Take(size_t size, int)
{
    const int sizeClass = std::bit_width(size < 32 ? 31 : size - 1);
    Header* header = size <= largestPooled ? unused[sizeClass] : nullptr;
    if (header) unused[sizeClass] = header->next;
    else {
        const size_t bytes = size <= largestPooled ? size_t(1) << sizeClass : size;
        void* block = std::malloc(bytes + 2 * headerBytes);
        if (!block) return nullptr;
        const size_t start = (size_t(block) + headerBytes - 1) / headerBytes * headerBytes;
        header = reinterpret_cast<Header*>(start);
        header->block = block;
        header->sizeClass = size <= largestPooled ? sizeClass : -1;
    }
    return reinterpret_cast<char*>(header) + headerBytes;
}

void Return(void* memory)
{
    if (!memory) return;
    auto* header = reinterpret_cast<Header*>(static_cast<char*>(memory) - headerBytes);
    if (header->sizeClass < 0) std::free(header->block);
    else {
        header->next = unused[header->sizeClass];
        unused[header->sizeClass] = header;
    }
}

// Before anything can ask Bullet for memory.
const bool installed = (btAlignedAllocSetCustomAligned(Take, Return), true);
} // namespace
