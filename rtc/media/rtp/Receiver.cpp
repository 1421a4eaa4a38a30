#include "rtc/media/rtp/Receiver.h"

#include "rtc/media/rtp/Sender.h"
#include "rtc/src/toolbox/ByteReader.h"

#include <algorithm>
#include <utility>

namespace qivmme::rtp {
namespace {

constexpr size_t MaxSources = 32;
constexpr int64_t LossPeriodMs = 2000;
constexpr int64_t ReportedForMs = 5000;

} // namespace

std::optional<IncomingPacket> Receiver::receive(rtc::Bytes bytes, int64_t nowMs) {
    auto packet = RtpPacket::parse(std::move(bytes));
    if (!packet)
        return {};
    if (!_lastSsrc)
        _firstSequence = packet->sequence();
    _received.add(packet->bytes().size() - FixedHeaderLength, nowMs);
    if (packet->payloadType() == _rtxType)
        return receiveRtx(*packet);

    if (nowMs - _periodStartMs >= LossPeriodMs) {
        _windowStart = std::exchange(_periodStart, _totals);
        _periodStartMs = nowMs;
    }
    const bool isNew = !_sources.contains(packet->ssrc());
    _lastSsrc = packet->ssrc();
    Source& from = source(packet->ssrc());
    const Totals before{from.expected(), from.lost()};
    const int64_t silentMs = nowMs - from.lastArrivalMs();
    const auto order = from.add(*packet, _clockRate, _pauseMs && silentMs > *_pauseMs, nowMs);
    if (_outageMs && silentMs >= *_outageMs)
        from.giveUpMissing();
    if (!order || order == Source::Order::Duplicate)
        return {};
    _totals.expected += from.expected() - before.expected;
    _totals.lost += from.lost() - before.lost;
    ExtensionValues values = packet->extensions(_extensions);
    return IncomingPacket{std::move(*packet), std::move(values), isNew, order == Source::Order::InOrder,
                          from.transitChangeMs()};
}

std::optional<IncomingPacket> Receiver::receiveRtx(const RtpPacket& packet) {
    // Another program's RTX stream has an SSRC that only its signalling knows; it can only mean the present source.
    auto found = _sources.find(rtxCounterpart(packet.ssrc()));
    if (found == _sources.end() && _lastSsrc)
        found = _sources.find(*_lastSsrc);
    rtc::ByteReader reader(packet.payload());
    const uint16_t sequence = reader.u16();
    if (found == _sources.end() || reader.atEnd())
        return {};
    RtpPacket original = packet.withPayload(found->second.lastPayloadType(), reader.rest());
    original.setSequence(sequence);
    original.setSsrc(found->first);
    found->second.addRepaired(sequence);
    ExtensionValues values = original.extensions(_extensions);
    return IncomingPacket{std::move(original), std::move(values)};
}

Source& Receiver::source(uint32_t ssrc) {
    if (_sources.size() >= MaxSources && !_sources.contains(ssrc))
        _sources.erase(std::ranges::min_element(_sources, {}, [](auto& held) { return held.second.lastArrivalMs(); }));
    return _sources[ssrc];
}

void Receiver::addRepaired(const RtpPacket& packet) {
    if (const auto found = _sources.find(packet.ssrc()); found != _sources.end())
        found->second.addRepaired(packet.sequence());
}

std::optional<Statistics> Receiver::statistics() const {
    if (!_lastSsrc)
        return {};
    const int64_t expected = std::max<int64_t>(_totals.expected - _windowStart.expected, 1);
    const int64_t lost = std::clamp<int64_t>(_totals.lost - _windowStart.lost, 0, expected);
    return Statistics{
        .fractionLost = static_cast<uint8_t>(std::min<int64_t>(lost * 256 / expected, 255)),
        .lossPercent = static_cast<uint32_t>((lost * 100 + expected / 2) / expected),
        .cumulativeLost = static_cast<uint32_t>(std::max<int64_t>(_totals.lost, 0)),
        .extendedHighestSequence = static_cast<uint32_t>(_firstSequence + _totals.expected - 1),
        .jitter = _sources.at(*_lastSsrc).jitter(),
    };
}

std::vector<Nack> Receiver::takeDueNacks(int rttMs, int64_t nowMs) {
    std::vector<Nack> nacks;
    for (auto& [ssrc, source] : _sources)
        if (auto due = source.takeDueNacks(rttMs, nowMs); !due.empty())
            nacks.push_back({ssrc, std::move(due)});
    return nacks;
}

std::vector<ReportBlock> Receiver::takeReports(int64_t nowMs) {
    std::vector<ReportBlock> blocks;
    for (auto& [ssrc, source] : _sources)
        if (nowMs - source.lastArrivalMs() < ReportedForMs)
            blocks.push_back(source.takeReport(ssrc));
    return blocks;
}

} // namespace qivmme::rtp
