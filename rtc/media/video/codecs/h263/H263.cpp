#include "rtc/media/video/codecs/h263/H263.h"

#include "rtc/media/files/FilmPlugin.h"
#include "rtc/media/video/codecs/h263/Encoder.h"
#include "rtc/media/video/codecs/h263/Packetisation.h"
#include "rtc/media/video/codecs/h263/References.h"

#include <algorithm>
#include <tuple>

namespace qivmme::h263 {
namespace {

/// From the largest to the smallest.
constexpr std::pair<int, int> Sizes[] = {{1408, 1152}, {704, 576}, {352, 288}, {176, 144}, {128, 96}};

class Decoder final : public VideoDecoder {
public:
    std::optional<I420Frame> decode(rtc::ByteSpan frame) override {
        if (const FilmPlugin* const plugin = _codec ? nullptr : FilmPlugin::get())
            _codec = plugin->makeH263Decoder();
        const auto picture = _codec ? _codec->decode(frame) : std::nullopt;
        return picture ? std::optional(I420Frame::copyOf(picture->i420, picture->width, picture->height))
                       : std::nullopt;
    }

private:
    std::unique_ptr<H263Decoder> _codec;
};

class H263Coding final : public Coding {
public:
    std::unique_ptr<VideoEncoder> makeEncoder(const VideoEncoder::Format& format,
                                              const VideoEncoder::Rates& rates) const override {
        return Encoder::create(format, rates);
    }
    std::unique_ptr<VideoDecoder> makeDecoder() const override { return std::make_unique<Decoder>(); }
    std::unique_ptr<ReferenceTracker> makeTracker() const override { return std::make_unique<References>(); }

    void fitSize(int& width, int& height) const override {
        const auto fits = [&](const auto& size) { return size.first <= width && size.second <= height; };
        const auto found = std::ranges::find_if(Sizes, fits);
        std::tie(width, height) = found == std::end(Sizes) ? std::end(Sizes)[-1] : *found;
    }
    size_t maxUnitLength(const VideoCodec&, size_t maxPayload) const override { return maxPayload; }

    rtc::Bytes join(const std::vector<rtc::Bytes>& units) const override {
        rtc::Bytes frame;
        for (const rtc::Bytes& unit : units)
            h263::depacketise(unit, frame);
        return frame;
    }
    std::vector<rtc::Bytes> packetise(const std::vector<rtc::Bytes>& units, const FramePlace&, const VideoCodec&,
                                      size_t) const override {
        return units;
    }
    bool mayStartFrame(rtc::ByteSpan payload) const override { return h263::mayStartFrame(payload); }
    bool depacketise(rtc::ByteSpan payload, rtc::Bytes& frame) const override {
        return h263::depacketise(payload, frame);
    }
};

} // namespace

const Coding& coding() {
    static const H263Coding coding;
    return coding;
}

} // namespace qivmme::h263
