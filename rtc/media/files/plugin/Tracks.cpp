#include "rtc/media/files/plugin/Tracks.h"

#include <algorithm>
#include <cmath>
#include <span>

extern "C" {
#include <libavutil/display.h>
#include <libavutil/imgutils.h>
}

namespace qivmme::film {
namespace {

/// FFmpeg 6.1 has moved what a file notes beside a track from the stream to its parameters.
std::span<const AVPacketSideData> notesOf(const auto& stream) {
    if constexpr (requires { stream.codecpar->coded_side_data; })
        return {stream.codecpar->coded_side_data, size_t(stream.codecpar->nb_coded_side_data)};
    else
        return {stream.side_data, size_t(stream.nb_side_data)};
}

/// A phone stores its films as the sensor lay, and notes how to turn them.
int rotationOf(const AVStream& stream) {
    const auto notes = notesOf(stream);
    const auto matrix = std::ranges::find(notes, AV_PKT_DATA_DISPLAYMATRIX, &AVPacketSideData::type);
    if (matrix == notes.end() || matrix->size < 9 * sizeof(int32_t))
        return 0;
    const double counterclockwise = av_display_rotation_get(reinterpret_cast<const int32_t*>(matrix->data));
    return std::isnan(counterclockwise) ? 0 : static_cast<int>(4 - std::lround(counterclockwise / 90)) % 4 * 90;
}

/// Brings pictures of every kind into the engine's form: I420 in video's range, with the colour matrix of BT.601 and
/// square pixels.
class PictureTrack final : public FilmTrack<FilmPicture> {
public:
    explicit PictureTrack(TrackDecoder decoder) : _decoder(std::move(decoder)) {}

    std::optional<FilmPicture> next() override {
        while (const AVFrame* const frame = _decoder.next()) {
            if (!prepareFor(*frame))
                continue;
            if (FilmPicture picture = converted(*frame); !picture.i420.empty())
                return picture;
        }
        return std::nullopt;
    }

    void seek(int64_t timeMs) override { _decoder.seek(timeMs); }

private:
    struct Format {
        int pixelFormat = 0;
        int width = 0;
        int height = 0;
        int shownWidth = 0;
        int matrix = 0;
        int range = 0;

        bool operator==(const Format&) const = default;
    };

    /// Digital tape, for one, stores 720 columns for pictures of 4:3 and of 16:9.
    int shownWidth(int storedWidth) const {
        const AVRational pixel = _decoder.pixelAspect();
        if (pixel.num <= 0 || pixel.den <= 0)
            return storedWidth;
        return static_cast<int>(
            std::clamp<int64_t>(av_rescale(storedWidth, pixel.num, pixel.den), (storedWidth + 1) / 2, storedWidth * 2));
    }

    bool prepareFor(const AVFrame& frame) {
        const Format format{frame.format,     frame.width,      frame.height, shownWidth(frame.width),
                            frame.colorspace, frame.color_range};
        if (_scaler && format == _format)
            return true;
        _format = format;
        _scaler.reset(sws_getContext(frame.width, frame.height, static_cast<AVPixelFormat>(frame.format),
                                     format.shownWidth, frame.height, AV_PIX_FMT_YUV420P, SWS_BILINEAR, nullptr,
                                     nullptr, nullptr));
        if (!_scaler)
            return false;
        constexpr int Unchanged = 1 << 16;
        sws_setColorspaceDetails(_scaler.get(), sws_getCoefficients(frame.colorspace),
                                 frame.color_range == AVCOL_RANGE_JPEG, sws_getCoefficients(SWS_CS_ITU601), 0, 0,
                                 Unchanged, Unchanged);
        _scaled.reset(av_frame_alloc());
        _scaled->format = AV_PIX_FMT_YUV420P;
        _scaled->width = format.shownWidth;
        _scaled->height = frame.height;
        return av_frame_get_buffer(_scaled.get(), 0) >= 0;
    }

    FilmPicture converted(const AVFrame& frame) const {
        FilmPicture picture{_decoder.timeMs(), _scaled->width, _scaled->height, rotationOf(_decoder.stream())};
        if (sws_scale_frame(_scaler.get(), _scaled.get(), &frame) < 0)
            return picture;
        picture.i420.resize(av_image_get_buffer_size(AV_PIX_FMT_YUV420P, picture.width, picture.height, 1));
        av_image_copy_to_buffer(picture.i420.data(), static_cast<int>(picture.i420.size()), _scaled->data,
                                _scaled->linesize, AV_PIX_FMT_YUV420P, picture.width, picture.height, 1);
        return picture;
    }

    TrackDecoder _decoder;
    Format _format;
    Scaler _scaler;
    /// With room beyond each line, which the scaler may write to.
    Frame _scaled;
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
    return std::make_unique<PictureTrack>(std::move(decoder));
}

std::unique_ptr<FilmTrack<FilmSound>> soundTrack(TrackDecoder decoder, int sampleRate) {
    return std::make_unique<SoundTrack>(std::move(decoder), sampleRate);
}

} // namespace qivmme::film
