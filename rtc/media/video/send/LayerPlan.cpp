#include "rtc/media/video/send/LayerPlan.h"

#include "rtc/media/rtp/RtpPacket.h"
#include "rtc/media/video/codecs/Codecs.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace qivmme {
namespace {

constexpr int MinSide = 16;
constexpr int MaxSide = 4096;
constexpr int MaxFrameRate = 60;
constexpr int MaxTemporalLayers = 4;
constexpr uint32_t MaxKbps = 100'000;
constexpr uint32_t MinLayerBps = 5000;

bool hasLayerList(const VideoCodec& codec) {
    return codingOf(codec.type)->isLayered() && codec.svc.spatialLayers >= 2;
}

int roundedTo8(double side) {
    return std::clamp((static_cast<int>(std::min<double>(side, MaxSide)) + 3) & ~7, MinSide, MaxSide);
}

/// The number nearest to `factor` that divides both sides.
int commonDivisorNear(double factor, int width, int height) {
    int best = 1;
    for (int divisor = 2; divisor <= 2 * factor; ++divisor)
        if (width % divisor == 0 && height % divisor == 0 && std::abs(divisor - factor) < std::abs(best - factor))
            best = divisor;
    return best;
}

void resize(LayerPlan& layers, int width, int height) {
    const double topWidth = layers.back().width;
    for (SpatialLayer& layer : layers) {
        const int divisor = commonDivisorNear(topWidth / layer.width, width, height);
        layer.width = roundedTo8(double(width) / divisor);
        layer.height = roundedTo8(double(height) / divisor);
    }
}

} // namespace

bool isValidSendCodec(const VideoCodec& codec) {
    const Coding* const coding = codingOf(codec.type);
    if (!coding || !rtp::isPayloadType(codec.payloadType) || codec.maxFrameRate < 1 || codec.startBitrate == 0 ||
        codec.startBitrate > MaxKbps)
        return false;
    if (coding->isLayered() &&
        (codec.svc.spatialLayers > int{MaxSpatialLayers} || codec.svc.temporalLayers > MaxTemporalLayers))
        return false;
    const auto isSize = [](const auto& of) {
        return std::min(of.width, of.height) >= MinSide && std::max(of.width, of.height) <= MaxSide;
    };
    const auto listed = std::span(codec.svc.layers).first(hasLayerList(codec) ? size_t(codec.svc.spatialLayers) : 0);
    return isSize(codec) && std::ranges::all_of(listed, isSize);
}

LayerPlan configuredLayers(const VideoCodec& codec) {
    LayerPlan layers{{codec.width, codec.height}};
    if (hasLayerList(codec))
        layers.assign(codec.svc.layers.begin(), codec.svc.layers.begin() + codec.svc.spatialLayers);

    const bool ratesGiven = std::ranges::all_of(layers, [](const SpatialLayer& layer) { return layer.bitrateBps > 0; });
    const auto weight = [&](const SpatialLayer& layer) {
        return ratesGiven ? double(layer.bitrateBps) : double(layer.width * layer.height);
    };
    double weights = 0;
    for (const SpatialLayer& layer : layers)
        weights += weight(layer);
    const auto maxFrameRate = static_cast<float>(std::min(codec.maxFrameRate, MaxFrameRate));
    for (SpatialLayer& layer : layers) {
        layer.bitrateBps = static_cast<uint32_t>(codec.startBitrate * 1000.0 * weight(layer) / weights);
        layer.frameRate = layer.frameRate >= 1 ? std::min(layer.frameRate, maxFrameRate) : maxFrameRate;
        layer.width &= ~1;
        layer.height &= ~1;
    }
    return layers;
}

LayerPlan fittedToSource(LayerPlan layers, int sourceWidth, int sourceHeight, float aspect) {
    const int width8 = std::max(sourceWidth & ~7, MinSide);
    const int height8 = std::max(sourceHeight & ~7, MinSide);
    const auto area = [](const SpatialLayer& layer) { return layer.width * layer.height; };
    const SpatialLayer configuredTop = layers.back();
    while (layers.size() > 2 && area(layers.back()) > width8 * height8)
        layers.pop_back();

    const SpatialLayer top = layers.back();
    const double ratio = aspect < -0.01  ? double(width8) / height8
                         : aspect > 0.01 ? double(aspect)
                                         : double(top.width) / top.height;
    double height = std::sqrt(std::min(area(top), width8 * height8) / ratio);
    height = std::min(height, width8 >= height8 ? height8 : width8 / ratio);
    const int newWidth = roundedTo8(height * ratio);
    const int newHeight = roundedTo8(height);
    if (newWidth != configuredTop.width || newHeight != configuredTop.height)
        resize(layers, newWidth, newHeight);
    return layers;
}

LayerPlan adaptedTo(LayerPlan layers, const VideoCodec& codec, const EncodeTarget& target) {
    if (target.width > 0 && target.height > 0 &&
        (target.width != layers.back().width || target.height != layers.back().height))
        resize(layers, target.width, target.height);
    const double share = double(std::min(target.kbps, MaxKbps)) / codec.startBitrate;
    for (SpatialLayer& layer : layers) {
        codingOf(codec.type)->fitSize(layer.width, layer.height);
        layer.bitrateBps = std::max(static_cast<uint32_t>(layer.bitrateBps * share), MinLayerBps);
        layer.frameRate = std::min(layer.frameRate, static_cast<float>(std::max(target.frameRate, 1)));
    }
    return layers;
}

} // namespace qivmme
