#include "rtc/media/sound/Resampler.h"

#include <speex/speex_resampler.h>

namespace qivmme::audio {

Resampler::Resampler(int fromRate, int toRate)
    : _fromRate(fromRate), _toRate(toRate), _state(nullptr, speex_resampler_destroy) {
    if (fromRate != toRate)
        _state.reset(speex_resampler_init(1, fromRate, toRate, SPEEX_RESAMPLER_QUALITY_DEFAULT, nullptr));
}

Samples Resampler::convert(SampleSpan sound) {
    if (!_state || sound.empty())
        return {sound.begin(), sound.end()};
    Samples converted(sound.size() * _toRate / _fromRate + 2);
    auto taken = static_cast<uint32_t>(sound.size());
    auto given = static_cast<uint32_t>(converted.size());
    speex_resampler_process_int(_state.get(), 0, sound.data(), &taken, converted.data(), &given);
    converted.resize(given);
    return converted;
}

} // namespace qivmme::audio
