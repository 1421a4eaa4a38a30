#include "rtc/media/audio/processing/EchoLoudness.h"

namespace qivmme::audio {
namespace {

constexpr float Memory = 0.8f;
constexpr int LeastFrames = 3;
/// The squared correlation of what is heard with what was predicted. The near end lowers it, and a jump ends it.
constexpr float LeastLikeness = 0.6f;
/// The filter learns a smaller change by itself.
constexpr float LeastChange = 1.3f;

} // namespace

void EchoLoudness::look(const EchoSpectra& spectra) {
    _common = Memory * _common + spectra.common();
    _heard = Memory * _heard + spectra.heardPower();
    _echo = Memory * _echo + spectra.echoPower();
    ++_frames;
}

std::optional<float> EchoLoudness::change() const {
    if (_frames < LeastFrames || _common <= 0 || _common * _common < LeastLikeness * _heard * _echo)
        return {};
    const float factor = _common / _echo;
    if (factor < LeastChange && factor > 1 / LeastChange)
        return {};
    return factor;
}

} // namespace qivmme::audio
