#pragma once

#include "rtc/media/sound/Samples.h"

#include <memory>

struct sonicStreamStruct;

namespace qivmme::audio {

/// Makes speech shorter or longer by one pitch period (2.5 to 15 ms), which doesn't change its pitch. The result
/// begins and ends as the sound did, so it can take its place in a stream.
class TimeStretcher {
public:
    /// The period is looked for in so many samples at the front; the sound must have them.
    static constexpr size_t NeededSamples = 492;

    TimeStretcher();

    Samples shortened(SampleSpan sound) { return atSpeed(sound, 2); }
    Samples lengthened(SampleSpan sound) { return atSpeed(sound, 0.5); }

private:
    Samples atSpeed(SampleSpan sound, float speed);

    std::unique_ptr<sonicStreamStruct, void (*)(sonicStreamStruct*)> _stream;
};

} // namespace qivmme::audio
