// One room with 16 players who each stream a car's state 30 times a second, as the game does.
#include "engine/net/EnetServer.h"
#include "engine/net/EnetTransport.h"
#include "tests/engine/net/TestNet.h"

#include <benchmark/benchmark.h>

namespace {
constexpr int players = 16, stateBytes = 400;

struct Streamer : Session {
    using Session::SendStream;
    using Session::Session;
    int64_t received = 0;
    double delay = 0; // s, summed
    void Deliver(const NetEvent& event) override
    {
        if (event.kind == NetEvent::Stream) ++received, delay += ServerTime() - event.sentTime;
    }
};

template<class Step> void Gather(std::vector<std::unique_ptr<Streamer>>& all, const NetSettings& settings, Step&& step)
{
    for (auto& player : all) player->Connect(settings);
    for (int i = 0; i < 100; ++i) step();
    for (auto& player : all) player->JoinOrCreateRoom("Town"), step();
    for (int i = 0; i < 100; ++i) step();
}
} // namespace

// The service's and clients' work for one second of play, without the system's network.
static void OneSecondOfARoom(benchmark::State& state)
{
    MemoryNet net;
    std::vector<std::unique_ptr<Streamer>> all;
    for (int i = 0; i < players; ++i) all.push_back(std::make_unique<Streamer>(std::make_unique<MemoryTransport>(net)));
    auto step = [&] {
        net.Step(1 / 30.);
        for (auto& player : all) player->Dispatch();
    };
    Gather(all, TestSettings(), step);
    const Bytes car(stateBytes, 1);
    for (auto _ : state)
        for (int frame = 0; frame < 30; ++frame) {
            for (auto& player : all) player->SendStream(car, false);
            step();
        }
    state.counters["streams/s"] = double(all[0]->received) / double(state.iterations());
}
BENCHMARK(OneSecondOfARoom)->Unit(benchmark::kMillisecond);

// Over UDP on this machine, in real time: how long a state is under way, and what is lost.
static void RoomOverUdp(benchmark::State& state)
{
    RoomService service;
    EnetServer server(service);
    std::string error;
    if (!server.Open("127.0.0.1", 0, error)) return state.SkipWithError(error.c_str());
    NetSettings settings = TestSettings();
    settings.regions[0].port = server.Port();
    std::vector<std::unique_ptr<Streamer>> all;
    for (int i = 0; i < players; ++i) all.push_back(std::make_unique<Streamer>());
    auto step = [&] {
        server.Serve(1);
        for (auto& player : all) player->Dispatch();
    };
    Gather(all, settings, step);
    const Bytes car(stateBytes, 1);
    int64_t sent = 0;
    for (auto _ : state) {
        const double next = all[0]->ServerTime() + 1 / 30.;
        for (auto& player : all) player->SendStream(car, false);
        sent += players * (players - 1);
        while (all[0]->ServerTime() < next) step();
    }
    double delay = 0, received = 0;
    for (auto& player : all) delay += player->delay, received += double(player->received);
    state.counters["delay ms"] = 1000 * delay / received;
    state.counters["arrived %"] = 100 * received / double(sent);
}
BENCHMARK(RoomOverUdp)->Iterations(90)->Unit(benchmark::kMillisecond);
