#include "engine/net/KeptEvents.h"

#include <algorithm>

bool KeptEvents::Add(Event event)
{
    const size_t size = event.bytes->size();
    Share& own = shares[event.actor];
    while (own.bytes + size > netLimits::keptOfOne)
        if (!ForgetCallOf(own)) return false;
    while (events.size() >= netLimits::keptEvents || bytes + size > netLimits::keptBytes) {
        const auto most = std::ranges::max_element(
            shares, {}, [](const auto& share) { return share.second.calls.empty() ? 0 : share.second.bytes; });
        if (!ForgetCallOf(most->second)) return false;
    }
    own.bytes += size;
    bytes += size;
    if (event.kind == Message::Call) own.calls.insert(last + 1);
    byView.insert({event.view, event.kind, last + 1});
    events.emplace(++last, std::move(event));
    return true;
}

bool KeptEvents::ForgetCallOf(Share& share)
{
    if (share.calls.empty()) return false;
    Drop(*share.calls.begin());
    return true;
}

void KeptEvents::Drop(uint64_t number)
{
    const auto found = events.find(number);
    const Event& event = found->second;
    Share& share = shares[event.actor];
    share.bytes -= event.bytes->size();
    bytes -= event.bytes->size();
    share.calls.erase(number);
    byView.erase({event.view, event.kind, number});
    events.erase(found);
}

void KeptEvents::DropOfViews(int first, int end)
{
    for (auto next = byView.lower_bound({first, {}, 0}); next != byView.end() && std::get<int>(*next) < end;)
        Drop(std::get<uint64_t>(*next++));
}

void KeptEvents::DropOwner(int view)
{
    const auto found = byView.lower_bound({view, Message::Owner, 0}); // there is one at most
    if (found == byView.end() || std::get<int>(*found) != view || std::get<Message>(*found) != Message::Owner) return;
    Drop(std::get<uint64_t>(*found));
}

void KeptEvents::DropCallsOf(int actor)
{
    const auto share = shares.find(actor);
    if (share == shares.end()) return;
    while (ForgetCallOf(share->second)) {}
    if (share->second.bytes == 0) shares.erase(share);
}
