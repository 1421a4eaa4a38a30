#include "rtc/media/audio/codecs/Dtmf.h"

#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"

#include <cmath>
#include <numbers>

namespace qivmme::audio {
namespace {

class TelephoneEventDecoder final : public Decoder {
public:
    int duration(rtc::ByteSpan payload) const override {
        const auto event = TelephoneEvent::parse(payload);
        return event && event->duration <= MaxPacketSamples ? event->duration : 0;
    }

    void decode(rtc::ByteSpan payload, Samples& to) override {
        const TelephoneEvent event = *TelephoneEvent::parse(payload);
        const std::span<int16_t> sound = grow(to, event.duration);
        if (event.event >= DtmfTone::Keys)
            return;
        if (_tone.key() != event.event || event.attenuationDb != _attenuationDb)
            _tone = DtmfTone(event.event, _attenuationDb = event.attenuationDb);
        _tone.addTo(sound);
    }

    void conceal(Samples& to) override { grow(to, FrameSamples); }

private:
    int _attenuationDb = 0;
    DtmfTone _tone{0, _attenuationDb};
};

} // namespace

// At no attenuation the two tones together just stay below full scale.
DtmfTone::DtmfTone(int key, int attenuationDb) : _key(key), _amplitude(16000 * factorOfDb(-float(attenuationDb))) {}

void DtmfTone::addTo(std::span<int16_t> sound) {
    constexpr int RowHertz[Keys] = {941, 697, 697, 697, 770, 770, 770, 852, 852, 852, 941, 941, 697, 770, 852, 941};
    constexpr int ColumnHertz[Keys] = {1336, 1209, 1336, 1477, 1209, 1336, 1477, 1209,
                                       1336, 1477, 1209, 1477, 1633, 1633, 1633, 1633};
    for (int16_t& sample : sound) {
        const double phase = 2 * std::numbers::pi * _position / SampleRate;
        const double both = std::sin(phase * RowHertz[_key]) + std::sin(phase * ColumnHertz[_key]);
        sample = toSample(sample + _amplitude * float(both));
        _position = (_position + 1) % SampleRate;
    }
}

rtc::Bytes TelephoneEvent::write() const {
    rtc::Bytes payload;
    rtc::ByteWriter(payload).u8(event).u8(static_cast<uint8_t>(ended << 7 | attenuationDb)).u16(duration);
    return payload;
}

std::optional<TelephoneEvent> TelephoneEvent::parse(rtc::ByteSpan payload) {
    rtc::ByteReader in(payload);
    TelephoneEvent parsed;
    parsed.event = in.u8();
    const uint8_t flags = in.u8();
    parsed.ended = (flags & 0x80) != 0;
    parsed.attenuationDb = flags & 0x3F;
    parsed.duration = in.u16();
    return in.ok() ? std::optional(parsed) : std::nullopt;
}

std::unique_ptr<Decoder> makeTelephoneEventDecoder() {
    return std::make_unique<TelephoneEventDecoder>();
}

} // namespace qivmme::audio
