#include "rtc/external/src/Mpath/PathReceiver.h"

namespace Mpath {
namespace {

/// Room behind the first packet, for those that it overtook.
constexpr unsigned InitialLookBack = 512;
constexpr unsigned MaxOffset = 1023;
constexpr unsigned SlideStep = 32;

constexpr int SectionsPerInterval = 10;
constexpr int IntervalsMeasured = 3;
/// A silence up to this long doesn't mean that reports are missing.
constexpr int SilenceGraceMs = 1000;

} // namespace

bool PathReceiver::accept(const MpathHeader& header, Common::Stream& body, unsigned now, int intervalMs) {
    if (body.empty())
        return false;
    if (_bytesReceived == 0 || offsetOf(header.sequence) >= WindowSize)
        restartAt(header, now);
    if (!markReceived(header.sequence))
        return false;
    _bytesReceived += body.size();
    addToSection(header.sequence, relativeDelay(header.timeMs, now), now, intervalMs);
    return header.type == PacketType::Whole || header.type == PacketType::Report || join(header, body);
}

void PathReceiver::restartAt(const MpathHeader& header, unsigned now) {
    *this = {};
    _windowBase = header.sequence - InitialLookBack;
    _highest = header.sequence;
    _localReference = now;
    _remoteReference = header.timeMs;
}

/// False for a duplicate.
bool PathReceiver::markReceived(unsigned sequence) {
    while (offsetOf(sequence) > MaxOffset) {
        for (unsigned step = 0; step < SlideStep; ++step, ++_windowBase) {
            _received.reset(_windowBase % WindowSize);
            if (!_halves.empty())
                _halves.erase(_windowBase & SequenceMask);
        }
    }
    if (_received[sequence % WindowSize])
        return false;
    _received.set(sequence % WindowSize);
    if (sequenceLead(sequence, _highest) > 0)
        _highest = sequence;
    return true;
}

/// The remote reference runs one percent slow, so that a quick packet is forgotten in time and a drift between the
/// two clocks never adds up.
unsigned PathReceiver::relativeDelay(unsigned sentMs, unsigned now) {
    const unsigned hundreds = (now - _localReference) / 100;
    _localReference += hundreds * 100;
    _remoteReference += hundreds * 99;
    const auto delay = std::int16_t(_remoteReference + (now - _localReference) - sentMs);
    if (delay >= 0)
        return unsigned(delay);
    _localReference = now;
    _remoteReference = sentMs;
    return 0;
}

void PathReceiver::addToSection(unsigned sequence, unsigned delay, unsigned now, int intervalMs) {
    const Section& latest = _sections[_current];
    if (latest.count != 0 && now - latest.startTicks >= unsigned(intervalMs / SectionsPerInterval)) {
        _current = (_current + 1) % _sections.size();
        _sections[(_current + 1) % _sections.size()] = {};
    }
    Section& section = _sections[_current];
    if (section.count++ == 0) {
        section.startTicks = now;
        section.firstSequence = sequence;
    }
    section.delaySum += delay;
    section.lastSequence = _highest;
}

bool PathReceiver::join(const MpathHeader& header, Common::Stream& body) {
    const bool isFirst = header.type == PacketType::FirstHalf;
    auto other = _halves.extract((isFirst ? header.sequence + 1 : header.sequence - 1) & SequenceMask);
    if (!other) {
        _halves.emplace(header.sequence, Half{header.type, std::move(body)});
        return false;
    }
    Half& half = other.mapped();
    if (half.type == header.type)
        return false;
    body = isFirst ? std::move(body) + half.data : std::move(half.data) + body;
    return true;
}

PathReport PathReceiver::measure(unsigned now, int intervalMs) const {
    const int span = IntervalsMeasured * intervalMs;
    Section total = _sections[_current];
    int silence = int(now - total.startTicks - SilenceGraceMs);
    if (total.count == 0 || silence > span)
        return {};
    // Even an idle peer sends a report in each interval.
    for (; silence > intervalMs; silence -= intervalMs)
        ++total.lastSequence;

    for (std::size_t age = 1; age < _sections.size(); ++age) {
        const Section& older = _sections[(_current + _sections.size() - age) % _sections.size()];
        if (older.count == 0 || now - older.startTicks > unsigned(span))
            break;
        total.delaySum += older.delaySum;
        total.count += older.count;
        total.firstSequence = older.firstSequence;
    }
    return {.valid = true,
            .clock = std::uint16_t(_remoteReference + now - _localReference),
            .relativeDelay = std::int16_t(total.delaySum / total.count),
            .loss = std::int16_t(lossPercent(total.firstSequence, total.lastSequence))};
}

/// What has left the window counts as received.
int PathReceiver::lossPercent(unsigned first, unsigned last) const {
    const int expected = sequenceLead(last + 1, first);
    if (expected <= 0)
        return 0;
    int missing = 0;
    for (unsigned sequence = first; sequence != first + unsigned(expected); ++sequence)
        missing += offsetOf(sequence) < WindowSize && !_received[sequence % WindowSize];
    return missing * 100 / expected;
}

} // namespace Mpath
