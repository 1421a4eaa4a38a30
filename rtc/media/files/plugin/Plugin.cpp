#include "rtc/media/files/plugin/FilmCodecs.h"
#include "rtc/media/files/plugin/H263.h"
#include "rtc/media/files/plugin/Ilbc.h"
#include "rtc/media/files/plugin/Tracks.h"
#include "rtc/media/files/plugin/Writer.h"

#include <cmath>

namespace qivmme::film {
namespace {

/// The engine's name for a codec that it has, else the library's.
std::string nameOf(AVCodecID id) {
    const FilmCodec* const known = findFilmCodec(&FilmCodec::id, id);
    return known ? std::string(known->name) : avcodec_get_name(id);
}

/// Counts the pictures, since neither fragments nor an unfinished file tell their number.
void measure(AVFormatContext& input, const AVStream& pictures, VideoFileInfo& info) {
    const Packet packet(av_packet_alloc());
    for (; av_read_frame(&input, packet.get()) >= 0; av_packet_unref(packet.get()))
        info.frames += packet->stream_index == pictures.index && packet->size > 0;
    info.durationMs = input.duration == AV_NOPTS_VALUE ? 0 : input.duration / 1000;
}

bool copyStreams(const AVFormatContext& input, AVFormatContext& output) {
    for (const AVStream* source : std::span(input.streams, input.nb_streams)) {
        AVStream* const copy = avformat_new_stream(&output, nullptr);
        if (!copy || avcodec_parameters_copy(copy->codecpar, source->codecpar) < 0)
            return false;
        copy->time_base = source->time_base;
    }
    return true;
}

/// Up to where the file breaks off. False when there was none, or it can't be written.
bool copyPackets(AVFormatContext& input, AVFormatContext& output) {
    bool copied = false;
    const Packet packet(av_packet_alloc());
    while (av_read_frame(&input, packet.get()) >= 0) {
        const auto index = static_cast<unsigned>(packet->stream_index);
        if (packet->flags & AV_PKT_FLAG_CORRUPT || index >= output.nb_streams) {
            av_packet_unref(packet.get());
            continue;
        }
        if (packet->pts == AV_NOPTS_VALUE)
            packet->pts = packet->dts;
        av_packet_rescale_ts(packet.get(), input.streams[index]->time_base, output.streams[index]->time_base);
        if (av_interleaved_write_frame(&output, packet.get()) < 0)
            return false;
        copied = true;
    }
    return copied;
}

class Plugin final : public FilmPlugin {
public:
    std::optional<VideoFileInfo> describe(const std::string& path) const override {
        const Input input = openInput(path);
        AVStream* const pictures = input ? mainStream(*input, AVMEDIA_TYPE_VIDEO) : nullptr;
        if (!pictures)
            return std::nullopt;

        VideoFileInfo info;
        const AVCodecParameters& video = *pictures->codecpar;
        const AVRational frameRate = av_guess_frame_rate(input.get(), pictures, nullptr);
        info.video.name = nameOf(video.codec_id);
        if (const FilmCodec* const known = findFilmCodec(&FilmCodec::id, video.codec_id))
            info.video.type = known->type;
        info.video.width = video.width;
        info.video.height = video.height;
        info.video.maxFrameRate = frameRate.den == 0 ? 0 : static_cast<int>(std::lround(av_q2d(frameRate)));
        if (const AVStream* const sound = mainStream(*input, AVMEDIA_TYPE_AUDIO)) {
            info.audio.name = nameOf(sound->codecpar->codec_id);
            info.audio.sampleRate = sound->codecpar->sample_rate;
            info.audio.channels = sound->codecpar->ch_layout.nb_channels;
            info.audio.bitRate = static_cast<int>(sound->codecpar->bit_rate);
        }
        measure(*input, *pictures, info);
        return info;
    }

    std::unique_ptr<FilmTrack<FilmPicture>> openPictures(const std::string& path) const override {
        auto decoder = TrackDecoder::open(path, AVMEDIA_TYPE_VIDEO);
        return decoder ? pictureTrack(std::move(*decoder)) : nullptr;
    }

    std::unique_ptr<FilmTrack<FilmSound>> openSound(const std::string& path, int sampleRate) const override {
        auto decoder = TrackDecoder::open(path, AVMEDIA_TYPE_AUDIO);
        return decoder ? soundTrack(std::move(*decoder), sampleRate) : nullptr;
    }

    std::unique_ptr<FilmWriter> create(const RecordingSettings& settings) const override {
        return Writer::create(settings);
    }

    bool remux(const std::string& source, const std::string& target, VideoFileFormat format) const override {
        const Input input = openInput(source);
        const Output output = input ? openOutput(target, format) : nullptr;
        return output && copyStreams(*input, *output) && avformat_write_header(output.get(), nullptr) >= 0 &&
               copyPackets(*input, *output) && finish(*output);
    }

    std::unique_ptr<SpeechDecoder> decodeIlbc(size_t frameLength) const override { return ilbcDecoder(frameLength); }

    std::unique_ptr<H263Encoder> makeH263Encoder(int width, int height, float frameRate,
                                                 size_t maxPiece) const override {
        return h263Encoder(width, height, frameRate, maxPiece);
    }
    std::unique_ptr<H263Decoder> makeH263Decoder() const override { return h263Decoder(); }
};

} // namespace
} // namespace qivmme::film

const qivmme::FilmPlugin* mirovoFilmPlugin() {
    // The libraries would write to the standard error.
    av_log_set_level(AV_LOG_QUIET);
    static const qivmme::film::Plugin plugin;
    return &plugin;
}
