#include "rtc/media/audio/jitter/TransitWindow.h"

#include "rtc/media/sound/Samples.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

/// Long enough that hardly a packet is slower than all before it; this is also how long a burst of jitter is paid for.
constexpr int64_t Length = 3500 * SamplesPerMs;
/// So that a pause in speech doesn't empty the window.
constexpr size_t MinPackets = 25;
constexpr size_t MaxPackets = 512;

} // namespace

void TransitWindow::add(int64_t transit, int64_t now, bool inOrder) {
    _packets.push_back({transit, now, inOrder});
    while (_packets.size() > MaxPackets || (_packets.size() > MinPackets && now - _packets.front().arrival > Length))
        _packets.pop_front();
    const auto [quickest, slowest] = std::ranges::minmax(_packets, {}, &Packet::transit);
    _quickest = quickest.transit;
    _slowest = slowest.transit;
    _allInOrder = std::ranges::all_of(_packets, &Packet::inOrder);
}

} // namespace qivmme::audio
