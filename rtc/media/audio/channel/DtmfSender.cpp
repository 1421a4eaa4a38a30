#include "rtc/media/audio/channel/DtmfSender.h"

namespace qivmme::audio {
namespace {

constexpr size_t MaxWaitingKeys = 32;
constexpr int PauseMs = 60;
constexpr int PacketMs = 20;
/// The end is the one packet that a later one doesn't make up for.
constexpr int EndRepeats = 3;

} // namespace

bool DtmfSender::add(const Key& key) {
    if (_keys.size() == MaxWaitingKeys)
        return false;
    _keys.push_back(key);
    return true;
}

void DtmfSender::clear() {
    _keys.clear();
    _elapsedMs = 0;
}

bool DtmfSender::process(Frame& frame, uint32_t timestamp, uint32_t length, std::vector<VoicePayload>& payloads) {
    if (_keys.empty())
        return false;
    const Key key = _keys.front();
    if (_elapsedMs == 0) {
        _segmentStart = timestamp;
        _tone = key.outOfBand ? std::nullopt : std::optional(DtmfTone(key.event, key.attenuationDb));
    }
    const bool sounding = _elapsedMs < key.lengthMs;
    _elapsedMs += FrameMs;
    if (sounding && key.outOfBand) {
        sendEvent(timestamp, length, payloads);
    } else if (sounding) {
        frame = {};
        _tone->addTo(frame);
    } else if (_elapsedMs >= key.lengthMs + PauseMs) {
        _keys.pop_front();
        _elapsedMs = 0;
    }
    return sounding && key.outOfBand;
}

void DtmfSender::sendEvent(uint32_t timestamp, uint32_t length, std::vector<VoicePayload>& payloads) {
    const Key& key = _keys.front();
    const bool ended = _elapsedMs >= key.lengthMs;
    if (!ended && _elapsedMs % PacketMs != 0)
        return;
    const uint32_t duration = timestamp + length - _segmentStart;
    const TelephoneEvent event{key.event, ended, key.attenuationDb, static_cast<uint16_t>(duration)};
    for (int i = 0; i < (ended ? EndRepeats : 1); ++i) {
        payloads.push_back({.data = event.write(),
                            .type = _payloadType,
                            .timestamp = _segmentStart,
                            .marker = i == 0 && _elapsedMs <= PacketMs,
                            .ageMs = static_cast<int>(duration * FrameMs / length),
                            .level = key.attenuationDb,
                            .speech = true});
    }
    // An event that is too long for the duration field goes on as a new segment.
    if (duration + length * (PacketMs / FrameMs) > UINT16_MAX)
        _segmentStart += duration;
}

} // namespace qivmme::audio
