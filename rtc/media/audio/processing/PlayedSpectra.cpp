#include "rtc/media/audio/processing/PlayedSpectra.h"

#include <algorithm>

namespace qivmme::audio {

const Fft& PlayedSpectra::fft() {
    static const Fft& made = *new Fft(Size);
    return made;
}

void PlayedSpectra::add(const Block& sound) {
    std::copy(_sound.begin() + FrameSamples, _sound.end(), _sound.begin());
    std::ranges::transform(sound, _sound.end() - FrameSamples,
                           [this](float sample) { return emphasise(sample, _last); });
    _newest = (_newest + _spectra.size() - 1) % _spectra.size();
    fft().forward(_sound, _spectra[_newest].real, _spectra[_newest].imaginary);
}

} // namespace qivmme::audio
