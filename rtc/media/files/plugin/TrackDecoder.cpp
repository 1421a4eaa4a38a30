#include "rtc/media/files/plugin/TrackDecoder.h"

#include <algorithm>
#include <thread>

namespace qivmme::film {
namespace {

constexpr int64_t MaxPixels = 8192 * 4352;
constexpr int MaxThreads = 8;
/// For a frame that doesn't tell its time.
constexpr int64_t UsualFrameMs = 40;
/// Keeps the sums with a damaged file's times in range.
constexpr int64_t MaxTimeMs = int64_t{1} << 40;

} // namespace

std::optional<TrackDecoder> TrackDecoder::open(const std::string& path, AVMediaType type) {
    Input input = openInput(path);
    AVStream* const stream = input ? mainStream(*input, type) : nullptr;
    const AVCodec* const decoder = stream ? avcodec_find_decoder(stream->codecpar->codec_id) : nullptr;
    Codec codec(decoder ? avcodec_alloc_context3(decoder) : nullptr);
    if (!codec || avcodec_parameters_to_context(codec.get(), stream->codecpar) < 0)
        return std::nullopt;
    codec->pkt_timebase = stream->time_base;
    codec->max_pixels = MaxPixels;
    if (type == AVMEDIA_TYPE_VIDEO)
        codec->thread_count = std::clamp(static_cast<int>(std::thread::hardware_concurrency()), 1, MaxThreads);
    if (avcodec_open2(codec.get(), decoder, nullptr) < 0)
        return std::nullopt;

    for (AVStream* other : std::span(input->streams, input->nb_streams))
        if (other != stream)
            other->discard = AVDISCARD_ALL;
    return TrackDecoder(std::move(input), *stream, std::move(codec));
}

int64_t TrackDecoder::startMs() const {
    return _input->start_time == AV_NOPTS_VALUE ? 0 : _input->start_time / 1000;
}

const AVFrame* TrackDecoder::next() {
    while (true) {
        const int result = avcodec_receive_frame(_codec.get(), _frame.get());
        if (result == AVERROR_EOF || (result == AVERROR(EAGAIN) && !feed()))
            return nullptr;
        // Any other error is that of one frame. Those behind it may be decoded already.
        if (result < 0)
            continue;
        const int64_t stamp = _frame->best_effort_timestamp;
        if (stamp == AV_NOPTS_VALUE)
            _timeMs += UsualFrameMs;
        else
            _timeMs =
                std::clamp(av_rescale_q(stamp, _stream->time_base, Milliseconds), -MaxTimeMs, MaxTimeMs) - startMs();
        if (_timeMs >= _skipUntilMs)
            return _frame.get();
    }
}

/// False when the decoder has had all there is.
bool TrackDecoder::feed() {
    if (_drained)
        return false;
    _drained = av_read_frame(_input.get(), _packet.get()) < 0;
    if (_drained)
        avcodec_send_packet(_codec.get(), nullptr);
    else if (_packet->stream_index == _stream->index && _packet->size > 0)
        avcodec_send_packet(_codec.get(), _packet.get());
    av_packet_unref(_packet.get());
    return true;
}

void TrackDecoder::seek(int64_t timeMs) {
    timeMs = std::clamp<int64_t>(timeMs, 0, MaxTimeMs);
    const int64_t stamp = av_rescale_q(timeMs + startMs(), Milliseconds, _stream->time_base);
    if (av_seek_frame(_input.get(), _stream->index, stamp, AVSEEK_FLAG_BACKWARD) < 0)
        av_seek_frame(_input.get(), _stream->index, stamp, 0);
    avcodec_flush_buffers(_codec.get());
    _drained = false;
    _timeMs = _skipUntilMs = timeMs;
}

} // namespace qivmme::film
