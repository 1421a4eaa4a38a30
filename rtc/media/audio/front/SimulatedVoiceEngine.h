#pragma once

#include "rtc/media/api/VoiceEngine.h"

namespace qivmme::audio {

/// A voice engine without a thread of its own, for tests, fuzzers and benchmarks that drive the time.
class SimulatedVoiceEngine : public VoiceEngine {
public:
    static std::unique_ptr<SimulatedVoiceEngine> Create();

    /// Does the work of 10 ms, callbacks included.
    virtual void tick() = 0;
};

} // namespace qivmme::audio
