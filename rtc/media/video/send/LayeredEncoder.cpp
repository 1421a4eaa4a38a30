#include "rtc/media/video/send/LayeredEncoder.h"

#include <utility>

namespace qivmme {

int LayeredEncoder::temporalLevel(int temporalLayer, int temporalLayers, float frameRate) {
    const int layersAbove = temporalLayers - 1 - temporalLayer;
    const int level = static_cast<int>(frameRate / 2) >> layersAbove;
    return temporalLayer == 0 ? BaseLevel : std::clamp(level, BaseLevel + temporalLayer, TopLevel - layersAbove);
}

bool LayeredEncoder::Layer::isDue(int64_t captureMs, float frameRate, bool keyFrame) {
    // A picture may come a little early, and a late one leaves some room for the next: no camera is exact.
    constexpr double Enough = 0.75;
    constexpr double MostSaved = 1.6;
    constexpr double Forgiven = 0.03;
    const auto passedMs = static_cast<double>(std::abs(captureMs - std::exchange(lastPictureMs, captureMs)));
    framesDue = keyFrame ? 1 : std::min(framesDue + passedMs * frameRate / 1000, MostSaved);
    if (framesDue < Enough)
        return false;
    framesDue = std::max(framesDue - 1, std::min(framesDue - 1 + Forgiven, 0.0));
    return true;
}

LayeredEncoder::Result LayeredEncoder::encode(const I420Frame& picture, const Settings& settings, bool keyFrame) {
    if (std::exchange(_coding, settings.coding) != settings.coding)
        _layers = {};
    const SendLevels levels(settings.levels, static_cast<int>(settings.layers.size()));
    const int highest = levels.highestLayer();
    // Whoever was given the highest layer now gets this one, and needs a key frame to begin it with.
    const bool steppedDown = highest < std::exchange(_highestLayer, highest);

    Result result;
    for (int index = 0; index < static_cast<int>(MaxSpatialLayers); ++index) {
        Layer& layer = _layers[static_cast<size_t>(index)];
        if (levels.of(index) == 0) {
            layer = {};
            continue;
        }
        const SpatialLayer& plan = settings.layers[static_cast<size_t>(index)];
        const VideoEncoder::Format format{plan.width, plan.height, settings.temporalLayers, settings.maxUnitLength};
        const VideoEncoder::Rates rates{plan.bitrateBps, plan.frameRate};
        const bool starts = !layer.encoder || layer.encoder->format() != format;
        const bool key = keyFrame || starts || (steppedDown && index == highest);
        if (!layer.isDue(picture.captureTimeMs, plan.frameRate, key))
            continue;

        if (starts)
            layer.encoder = settings.coding->makeEncoder(format, rates);
        else
            layer.encoder->setRates(rates);
        auto frame = layer.encoder ? layer.encoder->encode(picture.filling(plan.width, plan.height), key && !starts)
                                   : std::nullopt;
        if (!frame) {
            layer.encoder.reset();
            result.failed = true;
            continue;
        }
        const int level = temporalLevel(frame->temporalLayer, settings.temporalLayers, plan.frameRate);
        if (layer.gate.admits(level, levels.of(index))) {
            result.frames.push_back(
                {std::move(frame->units), {index, highest, frame->keyFrame, level}, picture.captureTimeMs});
            result.qp = frame->qp;
        }
    }
    return result;
}

} // namespace qivmme
