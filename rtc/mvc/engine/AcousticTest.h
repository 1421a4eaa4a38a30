#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <string>

namespace rtc::mvc {

class MvcwEngine;

struct AcousticResult {
    /// The loudest at which the microphone doesn't clip, in percent of the maximum.
    uint32_t speakerVolume = 0;
    /// -1 when it could not be measured.
    int echoDelayMs = -1;
};

using Wait = std::function<void(std::chrono::milliseconds)>;
void sleepFor(std::chrono::milliseconds time);

/// The device acoustic test. It plays a raw 16 kHz file through a call to this machine itself, on UDP port 37000, and
/// listens with the microphone. It blocks for some 20 s, leaves its recordings "mme_record<volume>.pcm" in the log
/// folder, and leaves the volume that it found, the adaptive echo canceller, and no other processing switched on.
int RunDAT(MvcwEngine& engine, const std::string& testFile, AcousticResult& result, const Wait& wait = sleepFor);

} // namespace rtc::mvc
