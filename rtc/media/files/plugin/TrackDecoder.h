#pragma once

#include "rtc/media/files/plugin/Libav.h"

#include <optional>

namespace qivmme::film {

/// Decodes one stream of a film. It has the file open for itself, so pictures and sound are read at their own paces
/// however they are interleaved.
class TrackDecoder {
public:
    static std::optional<TrackDecoder> open(const std::string& path, AVMediaType type);

    /// Null at the end. The frame is valid until the next call.
    const AVFrame* next();
    /// Of that frame.
    int64_t timeMs() const { return _timeMs; }
    /// The width of its pixels by their height. It may be 0/1, which tells nothing.
    AVRational pixelAspect() const { return av_guess_sample_aspect_ratio(_input.get(), _stream, _frame.get()); }
    void seek(int64_t timeMs);

    const AVStream& stream() const { return *_stream; }

private:
    TrackDecoder(Input input, AVStream& stream, Codec codec)
        : _input(std::move(input)), _stream(&stream), _codec(std::move(codec)) {}

    bool feed();
    int64_t startMs() const;

    Input _input;
    AVStream* _stream;
    Codec _codec;
    Packet _packet{av_packet_alloc()};
    Frame _frame{av_frame_alloc()};
    bool _drained = false;
    int64_t _timeMs = 0;
    int64_t _skipUntilMs = 0;
};

} // namespace qivmme::film
