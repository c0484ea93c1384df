#pragma once

// Calls work(data, first, end) for ranges that cover 0..count-1 once, batch elements each, on all processors. Returns
// when all is done. The work touches plain values only: no node, no component, no asset.
void ParallelFor(void (*work)(void* data, int first, int end), void* data, int count, int batch);

// The same for a function that takes one index.
template<class Work> void ParallelFor(Work& work, int count, int batch)
{
    const auto range = [](void* data, int first, int end) {
        for (int i = first; i < end; i++) (*static_cast<Work*>(data))(i);
    };
    ParallelFor(range, &work, count, batch);
}
