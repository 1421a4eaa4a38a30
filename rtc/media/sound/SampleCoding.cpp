#include "rtc/media/sound/SampleCoding.h"

#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"

#include <spandsp.h>

namespace qivmme::audio {
namespace {

rtc::ByteOrder orderOf(SampleCoding coding) {
    return coding == SampleCoding::Linear16BigEndian ? rtc::ByteOrder::Big : rtc::ByteOrder::Little;
}

} // namespace

rtc::Bytes encodeSamples(SampleCoding coding, SampleSpan sound) {
    rtc::Bytes bytes(sound.size() * bytesPerSample(coding));
    rtc::ByteWriter out(std::span{bytes}, orderOf(coding));
    for (const int16_t sample : sound) {
        if (coding == SampleCoding::MuLaw)
            out.u8(linear_to_ulaw(sample));
        else if (coding == SampleCoding::ALaw)
            out.u8(linear_to_alaw(sample));
        else
            out.u16(static_cast<uint16_t>(sample));
    }
    return bytes;
}

Samples decodeSamples(SampleCoding coding, rtc::ByteSpan bytes) {
    Samples sound(bytes.size() / bytesPerSample(coding));
    rtc::ByteReader in(bytes, orderOf(coding));
    for (int16_t& sample : sound) {
        if (coding == SampleCoding::MuLaw)
            sample = ulaw_to_linear(in.u8());
        else if (coding == SampleCoding::ALaw)
            sample = alaw_to_linear(in.u8());
        else
            sample = static_cast<int16_t>(in.u16());
    }
    return sound;
}

} // namespace qivmme::audio
