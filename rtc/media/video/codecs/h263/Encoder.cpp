#include "rtc/media/video/codecs/h263/Encoder.h"

#include "rtc/media/files/FilmPlugin.h"
#include "rtc/media/video/codecs/h263/Packetisation.h"

#include <utility>

namespace qivmme::h263 {

std::unique_ptr<Encoder> Encoder::create(const Format& format, const Rates& rates) {
    const FilmPlugin* const plugin = FilmPlugin::get();
    auto codec =
        plugin ? plugin->makeH263Encoder(format.width, format.height, rates.frameRate, format.maxUnitLength) : nullptr;
    return codec ? std::unique_ptr<Encoder>(new Encoder(format, rates, std::move(codec))) : nullptr;
}

Encoder::Encoder(const Format& format, const Rates& rates, std::unique_ptr<H263Encoder> codec)
    : VideoEncoder(format), _codec(std::move(codec)), _quantiser(format.width * format.height, rates) {}

std::optional<VideoEncoder::Frame> Encoder::encode(const I420Frame& picture, bool keyFrame) {
    keyFrame |= !std::exchange(_hasBegun, true);
    const int quantiser = _quantiser.quantiserFor(keyFrame);
    const auto coded = _codec->encode(picture.bytes(), quantiser, keyFrame);
    if (!coded)
        return {};
    _quantiser.onCoded(coded->keyFrame, quantiser, coded->data.size());
    Frame frame{packetise(*coded, format().maxUnitLength), coded->keyFrame};
    frame.qp = quantiser;
    return frame.units.empty() ? std::nullopt : std::optional(std::move(frame));
}

} // namespace qivmme::h263
