#include "rtc/media/audio/codecs/ComfortNoise.h"

#include <algorithm>
#include <random>

namespace qivmme::audio {
namespace {

class ComfortNoiseDecoder final : public Decoder {
public:
    int duration(rtc::ByteSpan payload) const override { return payload.empty() ? 0 : FrameSamples; }

    void decode(rtc::ByteSpan payload, Samples& to) override {
        // However loud the peer's background is, a hiss in its place must not be.
        constexpr int LoudestLevel = 30;
        _amplitude = 32768 * factorOfDb(-float(std::max(payload[0] & 0x7F, LoudestLevel)));
        conceal(to);
    }

    // Low-passed, as the noise of a room is; the two weights keep the power.
    void conceal(Samples& to) override {
        for (int16_t& sample : grow(to, FrameSamples)) {
            _noise = 0.8f * _noise + 0.6f * _white(_random);
            sample = toSample(_amplitude * _noise);
        }
    }

    bool inPause() const override { return true; }

private:
    std::minstd_rand _random;
    std::normal_distribution<float> _white;
    float _amplitude = 0;
    float _noise = 0;
};

} // namespace

std::unique_ptr<Decoder> makeComfortNoiseDecoder() {
    return std::make_unique<ComfortNoiseDecoder>();
}

} // namespace qivmme::audio
