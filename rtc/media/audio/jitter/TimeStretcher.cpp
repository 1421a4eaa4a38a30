#include "rtc/media/audio/jitter/TimeStretcher.h"

#include <sonic.h>

namespace qivmme::audio {

static_assert(TimeStretcher::NeededSamples == 2 * (SampleRate / SONIC_MIN_PITCH));

TimeStretcher::TimeStretcher() : _stream(sonicCreateStream(SampleRate, 1), sonicDestroyStream) {}

// Given just what it needs for one step, the library drops or repeats one period. Back at speed 1 it hands over all
// that it holds, so that it never adds to the delay.
Samples TimeStretcher::atSpeed(SampleSpan sound, float speed) {
    Samples samples(sound.begin(), sound.end());
    sonicSetSpeed(_stream.get(), speed);
    sonicWriteShortToStream(_stream.get(), samples.data(), NeededSamples);
    sonicSetSpeed(_stream.get(), 1);
    sonicWriteShortToStream(_stream.get(), samples.data() + NeededSamples, int(samples.size() - NeededSamples));
    samples.resize(static_cast<size_t>(sonicSamplesAvailable(_stream.get())));
    sonicReadShortFromStream(_stream.get(), samples.data(), int(samples.size()));
    return samples;
}

} // namespace qivmme::audio
