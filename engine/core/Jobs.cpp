#include "engine/core/Jobs.h"

#include "engine/core/Log.h"
#include "engine/math/FloatMode.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <tbb/global_control.h>
#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>
#include <tbb/task_group.h>
#include <thread>

// ---- processors ----

static int askedProcessors = 0;

int ProcessorCount()
{
    return askedProcessors > 0 ? askedProcessors : std::max(1, static_cast<int>(std::thread::hardware_concurrency()));
}

void SetProcessorCount(int n)
{
    static std::unique_ptr<tbb::global_control> limit;
    askedProcessors = std::max(0, n);
    limit.reset();
    if (n > 0)
        limit =
            std::make_unique<tbb::global_control>(tbb::global_control::max_allowed_parallelism, static_cast<size_t>(n));
}

// ---- jobs ----

namespace {
struct JobSlot {
    void (*single)(void*) = nullptr;
    void (*ranged)(void*, int, int) = nullptr;
    void* data = nullptr;
    int count = 0, batch = 0;
    uint32_t generation = 1;
    uint32_t chain = 0;        // slot of the first job: the whole chain shares its group
    uint32_t nextInChain = 0;  // all jobs of a chain, freed together
    uint32_t nextWaiting = 0;  // brothers that wait for the same job
    uint32_t firstWaiting = 0; // who waits for this one
    bool done = false;
    std::mutex guard; // for done and the waiting ones
    tbb::task_group group;

    void Work() const
    {
        UseExactFloats();
        if (single) return single(data);
        const int batches = (count + batch - 1) / batch;
        tbb::parallel_for(
            0, batches,
            [this](int i) {
                UseExactFloats();
                ranged(data, i * batch, std::min(count, (i + 1) * batch));
            },
            tbb::simple_partitioner());
    }
};

// Slot 0 stands for no job. A slot is taken and given back by the main thread only.
class JobTable {
public:
    JobTable()
    {
        for (uint32_t i = 1; i < slots.size(); i++) free[freeCount++] = static_cast<uint32_t>(slots.size()) - i;
    }

    JobHandle Start(void (*single)(void*), void (*ranged)(void*, int, int), void* data, int count, int batch,
                    JobHandle after)
    {
        const bool waits = Valid(after);
        if (freeCount == 0 || ProcessorCount() == 1) { // at once, on this thread
            Wait(after);
            if (single)
                single(data);
            else
                for (int i = 0; i < count; i += batch) ranged(data, i, std::min(count, i + batch));
            return {};
        }
        const uint32_t index = free[--freeCount];
        JobSlot& slot = slots[index];
        slot.single = single, slot.ranged = ranged, slot.data = data, slot.count = count, slot.batch = batch;
        slot.done = false, slot.firstWaiting = slot.nextWaiting = 0;
        slot.chain = waits ? slots[after.index].chain : index;
        slot.nextInChain = waits ? slots[slot.chain].nextInChain : 0;
        if (waits) slots[slot.chain].nextInChain = index;
        if (!waits || !Queue(slots[after.index], index)) Launch(index);
        return {index, slot.generation};
    }

    void Wait(JobHandle job)
    {
        if (!Valid(job)) return;
        const uint32_t chain = slots[job.index].chain;
        try {
            slots[chain].group.wait();
        } catch (...) {
            Free(chain);
            throw;
        }
        Free(chain);
    }

private:
    void Free(uint32_t chain)
    {
        for (uint32_t i = chain; i != 0;) {
            const uint32_t next = slots[i].nextInChain;
            slots[i].generation++;
            free[freeCount++] = i;
            i = next;
        }
    }

    bool Valid(JobHandle job) const { return job && slots[job.index].generation == job.generation; }

    bool Queue(JobSlot& before, uint32_t index) // false when it has ended already
    {
        std::lock_guard lock(before.guard);
        if (before.done) return false;
        slots[index].nextWaiting = before.firstWaiting;
        before.firstWaiting = index;
        return true;
    }

    void Launch(uint32_t index)
    {
        slots[slots[index].chain].group.run([this, index] { Run(index); });
    }

    void Run(uint32_t index)
    {
        JobSlot& slot = slots[index];
        slot.Work();
        uint32_t waiting;
        {
            std::lock_guard lock(slot.guard);
            slot.done = true;
            waiting = slot.firstWaiting;
        }
        while (waiting != 0) {
            const uint32_t next = slots[waiting].nextWaiting; // it may be over once it runs
            Launch(waiting);
            waiting = next;
        }
    }

    std::array<JobSlot, 1024> slots;
    std::array<uint32_t, 1024> free{};
    uint32_t freeCount = 0;
};

JobTable& Jobs()
{
    static JobTable table;
    return table;
}
} // namespace

JobHandle StartJob(void (*work)(void*), void* data, JobHandle after)
{
    return Jobs().Start(work, nullptr, data, 0, 0, after);
}

JobHandle StartParallelJob(void (*work)(void*, int, int), void* data, int count, int batch, JobHandle after)
{
    if (count <= 0) return after;
    return Jobs().Start(nullptr, work, data, count, std::max(1, batch), after);
}

void Wait(JobHandle job) { Jobs().Wait(job); }

// ---- tasks ----

int BlueprintLimit()
{
    static const int limit = std::max(1, std::min(4, ProcessorCount() / 2));
    return limit;
}

namespace {
class TaskQueue {
public:
    void Start(std::function<void()> work, TaskGate gate)
    {
        {
            std::lock_guard lock(guard);
            unfinished++;
            if (gate == TaskGate::Blueprints) {
                if (blueprints == BlueprintLimit()) return waiting.push_back(std::move(work));
                blueprints++;
            }
        }
        Launch(std::move(work), gate);
    }

    void Finish()
    {
        std::unique_lock lock(guard);
        idle.wait(lock, [this] { return unfinished == 0; });
    }

private:
    void Launch(std::function<void()> work, TaskGate gate)
    {
        // Shared, because the queue calls it as a constant.
        arena.enqueue([this, work = std::make_shared<std::function<void()>>(std::move(work)), gate] {
            UseExactFloats();
            try {
                (*work)();
            } catch (const std::exception& e) {
                LogError(std::string("A background task failed: ") + e.what());
            }
            *work = nullptr; // what it owns dies before the task counts as finished
            Ended(gate);
        });
    }

    void Ended(TaskGate gate)
    {
        std::function<void()> next;
        {
            std::lock_guard lock(guard);
            if (gate == TaskGate::Blueprints) {
                if (waiting.empty())
                    blueprints--;
                else {
                    next = std::move(waiting.front());
                    waiting.pop_front();
                }
            }
            if (--unfinished == 0) idle.notify_all();
        }
        if (next) Launch(std::move(next), gate);
    }

    std::mutex guard;
    std::condition_variable idle;
    std::deque<std::function<void()>> waiting; // for the gate
    int blueprints = 0, unfinished = 0;
    tbb::task_arena arena{std::max(2, BlueprintLimit() + 1), 0, tbb::task_arena::priority::low};
};

TaskQueue& Tasks()
{
    static TaskQueue& queue = *new TaskQueue; // never destroyed: workers may still be leaving it at the end
    return queue;
}
} // namespace

void RunInBackground(std::function<void()> work, TaskGate gate) { Tasks().Start(std::move(work), gate); }

void FinishTasks() { Tasks().Finish(); }
