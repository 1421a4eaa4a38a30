#include "rtc/media/files/plugin/Writer.h"

#include "rtc/media/files/plugin/FilmCodecs.h"

#include <algorithm>

namespace qivmme::film {
namespace {

constexpr AVRational RtpVideoClock{1, 90'000};
/// How long one stream's packets wait for the other's, in microseconds.
constexpr int64_t MaxInterleaveDelay = 500'000;

Codec openSoundEncoder(const AudioCodec& wanted) {
    const FilmCodec* const known = findFilmCodec(&FilmCodec::name, wanted.name);
    const AVCodec* const encoder =
        known && known->type == VideoCodecType::None ? avcodec_find_encoder(known->id) : nullptr;
    Codec codec(encoder ? avcodec_alloc_context3(encoder) : nullptr);
    if (!codec)
        return nullptr;
    codec->sample_fmt = encoder->id == AV_CODEC_ID_AAC ? AV_SAMPLE_FMT_FLTP : AV_SAMPLE_FMT_S16;
    codec->sample_rate = wanted.sampleRate;
    codec->time_base = {1, wanted.sampleRate};
    codec->bit_rate = wanted.bitRate;
    codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    av_channel_layout_default(&codec->ch_layout, 1);
    return avcodec_open2(codec.get(), encoder, nullptr) >= 0 ? std::move(codec) : nullptr;
}

/// What lies in front of a key frame's first slice.
rtc::ByteSpan parameterSetsOf(rtc::ByteSpan frame) {
    constexpr uint8_t IdrSlice = 5;
    for (size_t at = 0; at + 3 < frame.size(); ++at)
        if (frame[at] == 0 && frame[at + 1] == 0 && frame[at + 2] == 1 && (frame[at + 3] & 0x1F) == IdrSlice)
            return frame.first(at > 0 && frame[at - 1] == 0 ? at - 1 : at);
    return {};
}

} // namespace

std::unique_ptr<Writer> Writer::create(const RecordingSettings& settings) {
    const bool withSound = settings.audioSource != RecordedAudio::None;
    Codec soundCodec = withSound ? openSoundEncoder(settings.audio) : nullptr;
    if (withSound && !soundCodec)
        return nullptr;
    Output output = openOutput(settings.path, settings.format);
    if (!output)
        return nullptr;
    std::unique_ptr<Writer> writer(new Writer(std::move(output), std::move(soundCodec)));
    return writer->addStreams(settings) ? std::move(writer) : nullptr;
}

bool Writer::addStreams(const RecordingSettings& settings) {
    const VideoCodec& video = settings.video;
    const FilmCodec* const codec = findFilmCodec(&FilmCodec::type, video.type);
    if (!codec || avformat_query_codec(_output->oformat, codec->id, FF_COMPLIANCE_NORMAL) != 1)
        return false;
    _frameRate = std::max(video.maxFrameRate, 1);
    _pictures = avformat_new_stream(_output.get(), nullptr);
    if (!_pictures)
        return false;
    // AVI has a place for every frame, and leaves those of missing frames empty.
    _pictures->time_base = settings.format == VideoFileFormat::Mp4 ? RtpVideoClock : AVRational{1, _frameRate};
    AVCodecParameters& parameters = *_pictures->codecpar;
    parameters.codec_type = AVMEDIA_TYPE_VIDEO;
    parameters.format = AV_PIX_FMT_YUV420P;
    parameters.width = video.width;
    parameters.height = video.height;
    parameters.codec_id = codec->id;
    if (video.type == VideoCodecType::I420)
        parameters.codec_tag = MKTAG('I', '4', '2', '0');

    if (!_soundCodec)
        return true;
    _sound = avformat_new_stream(_output.get(), nullptr);
    if (!_sound)
        return false;
    _sound->time_base = _soundCodec->time_base;
    return avcodec_parameters_from_context(_sound->codecpar, _soundCodec.get()) >= 0;
}

bool Writer::writeHeader(rtc::ByteSpan firstPicture) {
    AVCodecParameters& parameters = *_pictures->codecpar;
    if (parameters.codec_id == AV_CODEC_ID_H264) {
        const rtc::ByteSpan sets = parameterSetsOf(firstPicture);
        parameters.extradata = static_cast<uint8_t*>(av_mallocz(sets.size() + AV_INPUT_BUFFER_PADDING_SIZE));
        if (!parameters.extradata)
            return false;
        parameters.extradata_size = static_cast<int>(sets.size());
        std::ranges::copy(sets, parameters.extradata);
    }

    _output->flush_packets = 1;
    _output->max_interleave_delta = MaxInterleaveDelay;
    AVDictionary* options = nullptr;
    av_dict_set(&options, "movflags", "empty_moov+default_base_moof", 0);
    av_dict_set(&options, "frag_duration", "1000000", 0);
    _headerWritten = avformat_write_header(_output.get(), &options) >= 0;
    av_dict_free(&options);
    return _headerWritten;
}

bool Writer::writePicture(rtc::ByteSpan data, int64_t timeMs, bool keyFrame) {
    const Packet packet(av_packet_alloc());
    if ((!_headerWritten && !writeHeader(data)) || av_new_packet(packet.get(), static_cast<int>(data.size())) < 0)
        return false;
    std::ranges::copy(data, packet->data);
    _lastPictureStamp = std::max(av_rescale_q(timeMs, Milliseconds, _pictures->time_base), _lastPictureStamp + 1);
    packet->pts = packet->dts = _lastPictureStamp;
    packet->duration = av_rescale_q(1, {1, _frameRate}, _pictures->time_base);
    packet->stream_index = _pictures->index;
    packet->flags = keyFrame ? AV_PKT_FLAG_KEY : 0;
    return av_interleaved_write_frame(_output.get(), packet.get()) >= 0;
}

size_t Writer::soundBlockSize() const {
    return _soundCodec->frame_size > 0 ? _soundCodec->frame_size : std::max(_soundCodec->sample_rate / 25, 1);
}

bool Writer::writeSound(std::span<const int16_t> samples) {
    if (!_sound || !_headerWritten)
        return samples.empty();
    _unencoded.insert(_unencoded.end(), samples.begin(), samples.end());
    std::span<const int16_t> rest = _unencoded;
    for (; rest.size() >= soundBlockSize(); rest = rest.subspan(soundBlockSize()))
        if (!encodeSound(rest.first(soundBlockSize())))
            return false;
    _unencoded = std::vector(rest.begin(), rest.end());
    return true;
}

bool Writer::encodeSound(std::span<const int16_t> block) {
    const Frame frame(block.empty() ? nullptr : av_frame_alloc());
    if (frame) {
        frame->format = _soundCodec->sample_fmt;
        frame->nb_samples = static_cast<int>(block.size());
        frame->pts = _encodedSamples;
        av_channel_layout_default(&frame->ch_layout, 1);
        if (av_frame_get_buffer(frame.get(), 0) < 0)
            return false;
        if (frame->format == AV_SAMPLE_FMT_S16)
            std::ranges::copy(block, reinterpret_cast<int16_t*>(frame->data[0]));
        else
            std::ranges::transform(block, reinterpret_cast<float*>(frame->data[0]),
                                   [](int16_t sample) { return sample / 32768.f; });
        _encodedSamples += frame->nb_samples;
    }
    if (avcodec_send_frame(_soundCodec.get(), frame.get()) < 0)
        return false;

    const Packet packet(av_packet_alloc());
    while (avcodec_receive_packet(_soundCodec.get(), packet.get()) == 0) {
        // The encoder's lead-in lies before time 0, which would shift the pictures.
        if (packet->pts < 0)
            continue;
        av_packet_rescale_ts(packet.get(), _soundCodec->time_base, _sound->time_base);
        packet->stream_index = _sound->index;
        if (av_interleaved_write_frame(_output.get(), packet.get()) < 0)
            return false;
    }
    return true;
}

bool Writer::close() {
    if (!_headerWritten)
        return false;
    const bool drained = !_sound || ((_unencoded.empty() || encodeSound(_unencoded)) && encodeSound({}));
    return finish(*_output) && drained;
}

} // namespace qivmme::film
