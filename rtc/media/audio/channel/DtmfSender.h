#pragma once

#include "rtc/media/audio/channel/VoicePayload.h"
#include "rtc/media/audio/codecs/Dtmf.h"

#include <deque>

namespace qivmme::audio {

/// Sends telephone keys one after the other, with a pause between them: as tones in place of the microphone, or as the
/// packets of RFC 4733 in place of speech.
class DtmfSender {
public:
    struct Key {
        uint8_t event = 0;
        bool outOfBand = true;
        int lengthMs = 0;
        uint8_t attenuationDb = 0;
    };

    void setPayloadType(uint8_t type) { _payloadType = type; }
    /// False when too many keys wait.
    bool add(const Key& key);
    void clear();

    /// For each frame, with its time stamp and length on the RTP clock. True when the frame is not to be sent.
    bool process(Frame& frame, uint32_t timestamp, uint32_t length, std::vector<VoicePayload>& payloads);

private:
    void sendEvent(uint32_t timestamp, uint32_t length, std::vector<VoicePayload>& payloads);

    uint8_t _payloadType = 108;
    /// The first is being sent.
    std::deque<Key> _keys;
    int _elapsedMs = 0;
    std::optional<DtmfTone> _tone;
    uint32_t _segmentStart = 0;
};

} // namespace qivmme::audio
