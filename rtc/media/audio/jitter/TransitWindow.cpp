#include "rtc/media/audio/jitter/TransitWindow.h"

#include "rtc/media/sound/Samples.h"

#include <algorithm>
#include <array>
#include <functional>

namespace qivmme::audio {
namespace {

/// Long enough that hardly a packet is slower than all before it; this is also how long a burst of jitter is paid for.
constexpr int64_t Length = 3500 * SamplesPerMs;
/// So that a pause in speech doesn't empty the window.
constexpr size_t MinPackets = 25;
constexpr size_t MaxPackets = 512;
/// To wait for these too, each further millisecond of delay would save at most two of made-up sound in 3.5 s.
constexpr size_t NotWaitedFor = 2;

} // namespace

void TransitWindow::add(int64_t transit, int64_t now, bool inOrder) {
    _packets.push_back({transit, now, inOrder});
    while (_packets.size() > MaxPackets || (_packets.size() > MinPackets && now - _packets.front().arrival > Length))
        _packets.pop_front();
    _quickest = std::ranges::min(_packets, {}, &Packet::transit).transit;
    _allInOrder = std::ranges::all_of(_packets, &Packet::inOrder);
    std::array<Packet, NotWaitedFor + 1> slowest{};
    const auto end =
        std::ranges::partial_sort_copy(_packets, slowest, std::greater(), &Packet::transit, &Packet::transit).out;
    _slowest = slowest.front().transit;
    _slowestWaitedFor = end[-1].transit;
}

} // namespace qivmme::audio
