#include "rtc/media/files/plugin/Tracks.h"

#include "rtc/media/devices/video/NarrowRange.h"

#include <cmath>
#include <libyuv/convert.h>

extern "C" {
#include <libavutil/display.h>
}

namespace qivmme::film {
namespace {

using ToI420 = decltype(&libyuv::I420Copy);

ToI420 converterOf(int format) {
    switch (format) {
    case AV_PIX_FMT_YUV420P:
    case AV_PIX_FMT_YUVJ420P:
        return libyuv::I420Copy;
    case AV_PIX_FMT_YUV422P:
    case AV_PIX_FMT_YUVJ422P:
        return libyuv::I422ToI420;
    case AV_PIX_FMT_YUV444P:
    case AV_PIX_FMT_YUVJ444P:
        return libyuv::I444ToI420;
    default:
        return nullptr;
    }
}

/// A phone stores its films as the sensor lay, and notes how to turn them.
int rotationOf(const AVStream& stream) {
    size_t size = 0;
    const uint8_t* const matrix = av_stream_get_side_data(&stream, AV_PKT_DATA_DISPLAYMATRIX, &size);
    if (!matrix || size < 9 * sizeof(int32_t))
        return 0;
    const double counterclockwise = av_display_rotation_get(reinterpret_cast<const int32_t*>(matrix));
    return std::isnan(counterclockwise) ? 0 : static_cast<int>(4 - std::lround(counterclockwise / 90)) % 4 * 90;
}

class PictureTrack final : public FilmTrack<FilmPicture> {
public:
    explicit PictureTrack(TrackDecoder decoder) : _decoder(std::move(decoder)) {}

    std::optional<FilmPicture> next() override {
        while (const AVFrame* const frame = _decoder.next())
            if (const ToI420 convert = converterOf(frame->format))
                return converted(*frame, convert);
        return std::nullopt;
    }

    void seek(int64_t timeMs) override { _decoder.seek(timeMs); }

private:
    FilmPicture converted(const AVFrame& frame, ToI420 convert) const {
        const int chromaWidth = (frame.width + 1) / 2;
        const size_t lumaSize = static_cast<size_t>(frame.width) * frame.height;
        const size_t chromaSize = static_cast<size_t>(chromaWidth) * ((frame.height + 1) / 2);
        FilmPicture picture{_decoder.timeMs(), frame.width, frame.height, rotationOf(_decoder.stream()),
                            rtc::Bytes(lumaSize + 2 * chromaSize)};
        uint8_t* const y = picture.i420.data();
        uint8_t* const u = y + lumaSize;
        convert(frame.data[0], frame.linesize[0], frame.data[1], frame.linesize[1], frame.data[2], frame.linesize[2], y,
                frame.width, u, chromaWidth, u + chromaSize, chromaWidth, frame.width, frame.height);
        if (frame.color_range == AVCOL_RANGE_JPEG) {
            narrowRange({y, lumaSize}, 235);
            narrowRange({u, 2 * chromaSize}, 240);
        }
        return picture;
    }

    TrackDecoder _decoder;
};

class SoundTrack final : public FilmTrack<FilmSound> {
public:
    SoundTrack(TrackDecoder decoder, int sampleRate) : _decoder(std::move(decoder)), _sampleRate(sampleRate) {}

    std::optional<FilmSound> next() override {
        while (const AVFrame* const frame = _decoder.next()) {
            if (!prepareFor(*frame))
                continue;
            if (FilmSound sound{_decoder.timeMs(), resampled(*frame)}; !sound.samples.empty())
                return sound;
        }
        return std::nullopt;
    }

    void seek(int64_t timeMs) override {
        _decoder.seek(timeMs);
        _resampler.reset();
    }

private:
    struct Format {
        int sampleFormat = 0;
        int sampleRate = 0;
        int channels = 0;

        bool operator==(const Format&) const = default;
    };

    bool prepareFor(const AVFrame& frame) {
        const Format format{frame.format, frame.sample_rate, frame.ch_layout.nb_channels};
        if (_resampler && format == _format)
            return true;
        AVChannelLayout mono;
        AVChannelLayout source;
        av_channel_layout_default(&mono, 1);
        av_channel_layout_default(&source, format.channels);
        SwrContext* created = nullptr;
        swr_alloc_set_opts2(&created, &mono, AV_SAMPLE_FMT_S16, _sampleRate, &source,
                            static_cast<AVSampleFormat>(format.sampleFormat), format.sampleRate, 0, nullptr);
        _resampler.reset(created);
        _format = format;
        if (created && swr_init(created) < 0)
            _resampler.reset();
        return _resampler != nullptr;
    }

    std::vector<int16_t> resampled(const AVFrame& frame) {
        const int room = std::max(swr_get_out_samples(_resampler.get(), frame.nb_samples), 0);
        std::vector<int16_t> samples(room);
        auto* output = reinterpret_cast<uint8_t*>(samples.data());
        const auto** input = const_cast<const uint8_t**>(frame.extended_data);
        samples.resize(std::max(swr_convert(_resampler.get(), &output, room, input, frame.nb_samples), 0));
        return samples;
    }

    TrackDecoder _decoder;
    const int _sampleRate;
    Resampler _resampler;
    Format _format;
};

} // namespace

std::unique_ptr<FilmTrack<FilmPicture>> pictureTrack(TrackDecoder decoder) {
    if (!converterOf(decoder.stream().codecpar->format))
        return nullptr;
    return std::make_unique<PictureTrack>(std::move(decoder));
}

std::unique_ptr<FilmTrack<FilmSound>> soundTrack(TrackDecoder decoder, int sampleRate) {
    return std::make_unique<SoundTrack>(std::move(decoder), sampleRate);
}

} // namespace qivmme::film
