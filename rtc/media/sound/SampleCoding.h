#pragma once

#include "rtc/media/sound/Samples.h"
#include "rtc/src/toolbox/Bytes.h"

namespace qivmme::audio {

/// The codings in which each sample stands for itself.
enum class SampleCoding { Linear16LittleEndian, Linear16BigEndian, MuLaw, ALaw };

constexpr int bytesPerSample(SampleCoding coding) {
    return coding == SampleCoding::MuLaw || coding == SampleCoding::ALaw ? 1 : 2;
}

rtc::Bytes encodeSamples(SampleCoding coding, SampleSpan sound);
/// Half a sample at the end is left out.
Samples decodeSamples(SampleCoding coding, rtc::ByteSpan bytes);

} // namespace qivmme::audio
