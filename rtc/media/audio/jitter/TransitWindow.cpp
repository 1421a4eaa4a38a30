#include "rtc/media/audio/jitter/TransitWindow.h"

#include "rtc/media/sound/Samples.h"

#include <algorithm>
#include <array>
#include <functional>
#include <span>

namespace qivmme::audio {
namespace {

/// Long enough that hardly a packet is slower than all before it; this is also how long a burst of jitter is paid for.
constexpr int64_t RecentLength = 3500 * SamplesPerMs;
/// Long enough to tell a link that loses one packet in twenty, and repairs it, from one with a few stragglers.
constexpr int64_t Length = 14'000 * SamplesPerMs;
/// So that a pause in speech doesn't empty the window.
constexpr size_t MinPackets = 25;
constexpr size_t MaxPackets = 1024;
/// To wait for these too, each further millisecond of delay would save at most four of made-up sound in 14 s.
constexpr size_t NotWaitedFor = 4;

} // namespace

void TransitWindow::add(int64_t transit, int64_t now, bool inOrder) {
    _packets.push_back({transit, now, inOrder});
    const auto isWithin = [&](size_t index, int64_t length) {
        return _packets.size() - index <= MinPackets || now - _packets[index].arrival <= length;
    };
    while (_packets.size() > MaxPackets || !isWithin(0, Length)) {
        _packets.pop_front();
        _firstRecent -= _firstRecent > 0;
    }
    while (!isWithin(_firstRecent, RecentLength))
        ++_firstRecent;

    const auto recent = _packets.begin() + std::ptrdiff_t(_firstRecent);
    const auto end = _packets.end();
    _quickest = std::ranges::min_element(recent, end, {}, &Packet::transit)->transit;
    _allInOrder = std::ranges::all_of(recent, end, &Packet::inOrder);

    // Gives the last that fits in, or the quickest where there are fewer.
    const auto copySlowest = [end](auto first, std::span<Packet> to) {
        const auto copied = std::ranges::partial_sort_copy(first, end, to.begin(), to.end(), std::greater(),
                                                           &Packet::transit, &Packet::transit);
        return copied.out[-1].transit;
    };
    std::array<Packet, 2> slowestRecent{};
    _secondSlowest = copySlowest(recent, slowestRecent);
    _slowest = slowestRecent.front().transit;
    std::array<Packet, NotWaitedFor + 1> slowest{};
    _slowestWaitedFor = std::min(_slowest, copySlowest(_packets.begin(), slowest));
}

} // namespace qivmme::audio
