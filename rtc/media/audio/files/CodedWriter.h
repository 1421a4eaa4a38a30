#pragma once

#include "rtc/media/audio/codecs/Codec.h"
#include "rtc/media/sound/SoundFile.h"

namespace qivmme::audio {

/// A sound file that is a row of a codec's frames. What is left of a frame at the end is dropped.
class CodedWriter : public SoundWriter {
public:
    CodedWriter(std::unique_ptr<Encoder> encoder, int frameSamples, int bitRate)
        : _encoder(std::move(encoder)), _frameSamples(static_cast<size_t>(frameSamples)), _settings{bitRate} {}

    bool write(SampleSpan sound) final {
        append(_waiting, sound);
        SampleSpan rest = _waiting;
        bool written = true;
        for (; rest.size() >= _frameSamples; rest = rest.subspan(_frameSamples))
            written &= store(_encoder->encode(rest.first(_frameSamples), _settings));
        _waiting.erase(_waiting.begin(), _waiting.end() - std::ssize(rest));
        return written;
    }

private:
    virtual bool store(rtc::ByteSpan payload) = 0;

    std::unique_ptr<Encoder> _encoder;
    size_t _frameSamples;
    EncoderSettings _settings;
    Samples _waiting;
};

} // namespace qivmme::audio
