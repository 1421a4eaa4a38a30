#include "rtc/media/rtp/Source.h"

#include "rtc/src/toolbox/Sequence.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace qivmme::rtp {
namespace {

constexpr size_t MaxMissing = 256;
constexpr int64_t GiveUpMs = 1500;
constexpr int MinNackIntervalMs = 20;
/// A larger change of the transit time is a jump of the time stamps.
constexpr double MaxTransitChangeSeconds = 5;

} // namespace

std::optional<Source::Order> Source::add(const RtpPacket& packet, int clockRate, bool afterPause, int64_t nowMs) {
    const uint16_t number = packet.sequence();
    const int ahead = rtc::wrappingDistance(number, static_cast<uint16_t>(_highest));
    const bool jumps = std::abs(ahead) >= Window;
    _transitChangeMs.reset();
    if (_received == 0 || (afterPause && (jumps || ahead > 1)) || (jumps && _confirmsJump == number)) {
        restart(number);
    } else if (jumps) {
        _confirmsJump = static_cast<uint16_t>(number + 1);
        return {};
    }
    _lastArrivalMs = nowMs;

    const int64_t sequence = _highest + rtc::wrappingDistance(number, static_cast<uint16_t>(_highest));
    const bool inOrder = sequence > _highest;
    if (inOrder) {
        advanceTo(sequence, nowMs);
        measureJitter(packet.timestamp(), clockRate, nowMs);
    } else if (_seen[number % Window]) {
        return Order::Duplicate;
    }
    if (!packet.payload().empty())
        _lastPayloadType = packet.payloadType();
    _seen.set(number % Window);
    _missing.erase(sequence);
    _received += sequence >= _first;
    return inOrder ? Order::InOrder : Order::Late;
}

void Source::restart(uint16_t sequence) {
    _first = _received == 0 ? sequence : _highest + static_cast<uint16_t>(sequence - _highest);
    _highest = _first - 1;
    _seen.reset();
    _missing.clear();
    _confirmsJump.reset();
    _timedStamp.reset();
}

void Source::advanceTo(int64_t sequence, int64_t nowMs) {
    for (int64_t skipped = _highest + 1; skipped < sequence; ++skipped) {
        _seen.reset(static_cast<uint16_t>(skipped) % Window);
        if (sequence - skipped <= static_cast<int64_t>(MaxMissing))
            _missing[skipped] = {nowMs};
    }
    while (_missing.size() > MaxMissing)
        _missing.erase(_missing.begin());
    _expected += sequence - _highest;
    _highest = sequence;
}

void Source::measureJitter(uint32_t timestamp, int clockRate, int64_t nowMs) {
    if (timestamp == _timedStamp)
        return;
    if (_timedStamp) {
        const double change = static_cast<double>(nowMs - _timedArrivalMs) * clockRate / 1000 -
                              rtc::wrappingDistance(timestamp, *_timedStamp);
        if (std::abs(change) < MaxTransitChangeSeconds * clockRate) {
            _jitter += (std::abs(change) - _jitter) / 16;
            _transitChangeMs = static_cast<int>(change * 1000 / clockRate);
        }
    }
    _timedStamp = timestamp;
    _timedArrivalMs = nowMs;
}

void Source::addRepaired(uint16_t sequence) {
    _missing.erase(_highest + rtc::wrappingDistance(sequence, static_cast<uint16_t>(_highest)));
}

std::vector<uint16_t> Source::takeDueNacks(int rttMs, int64_t nowMs) {
    std::erase_if(_missing, [&](const auto& entry) { return nowMs - entry.second.noticedMs > GiveUpMs; });
    std::vector<uint16_t> due;
    for (auto& [sequence, missing] : _missing) {
        if (missing.askedMs && nowMs - *missing.askedMs < rttMs + MinNackIntervalMs)
            continue;
        missing.askedMs = nowMs;
        due.push_back(static_cast<uint16_t>(sequence));
    }
    return due;
}

ReportBlock Source::takeReport(uint32_t ssrc) {
    const int64_t expectedSince = _expected - std::exchange(_expectedAtReport, _expected);
    const int64_t lostSince = lost() - std::exchange(_lostAtReport, lost());
    const int64_t fraction = expectedSince > 0 ? std::clamp<int64_t>(lostSince * 256 / expectedSince, 0, 255) : 0;
    return {ssrc, static_cast<uint8_t>(fraction), static_cast<int32_t>(lost()), extendedHighestSequence(), jitter()};
}

} // namespace qivmme::rtp
