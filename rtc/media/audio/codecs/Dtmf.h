#pragma once

#include "rtc/media/audio/codecs/Codec.h"

#include <memory>

namespace qivmme::audio {

/// The two tones of a telephone key: 0 to 9, then *, # and A to D.
class DtmfTone {
public:
    static constexpr int Keys = 16;
    static constexpr int MaxAttenuationDb = 63;

    DtmfTone(int key, int attenuationDb);

    int key() const { return _key; }
    /// Each call goes on where the last one ended.
    void addTo(std::span<int16_t> sound);

private:
    int _key;
    float _amplitude;
    int _position = 0;
};

/// The payload of RFC 4733.
struct TelephoneEvent {
    uint8_t event = 0;
    bool ended = false;
    uint8_t attenuationDb = 0;
    uint16_t duration = 0; ///< so far, in units of the RTP clock

    rtc::Bytes write() const;
    static std::optional<TelephoneEvent> parse(rtc::ByteSpan payload);
};

/// Plays a TelephoneEvent whose `duration` has been replaced by the number of samples that are new in it.
std::unique_ptr<Decoder> makeTelephoneEventDecoder();

} // namespace qivmme::audio
