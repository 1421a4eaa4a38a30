#include "peers/room/Feed.h"

#include <algorithm>
#include <utility>

namespace peers {
namespace {

constexpr int SlowestFluentLevel = 4;
constexpr int HeaderPercent = 10;
/// What FEC and repeats add to a picture for each percent of loss.
constexpr int ProtectionPercent = 5;

int64_t costOf(const Share& share) {
    const Layer layer = share.granted;
    return layer.level == 0 ? 0
                            : int64_t(share.profile->rate(layer.spatial, layer.level)) * (100 + HeaderPercent) / 100;
}

void stepDown(Share& share) {
    Layer& layer = share.granted;
    if (layer.spatial > 0 && layer.level <= (share.isScreen ? 1 : SlowestFluentLevel))
        layer = {layer.spatial - 1, share.wanted.level};
    else
        --layer.level;
}

} // namespace

bool Feed::grant(Layer layer) {
    const Layer before = std::exchange(_granted, layer);
    if (layer.level == 0)
        _forwarded = {};
    return layer.level > 0 && (before.level == 0 || before.spatial != layer.spatial);
}

bool Feed::passes(const rtc::qod::QodHeader& packet) {
    const rtc::qod::LayerFlags flags(packet.flagByte);
    if (_granted.level == 0)
        return false;

    const bool isForwarded = _forwarded.level > 0 && flags.spatial == _forwarded.spatial;
    if (!isForwarded) {
        if (flags.spatial != std::min(_granted.spatial, flags.highestSpatial))
            return false;
        _wantsKeyFrame = !flags.isSwitchingPoint;
        if (_wantsKeyFrame)
            return false;
        _forwarded = {flags.spatial, _granted.level};
    }
    // More frames begin at one of the lowest level, since a frame may refer to those before it.
    if (_granted.level < _forwarded.level || packet.layerId <= 1)
        _forwarded.level = _granted.level;
    return packet.layerId <= _forwarded.level;
}

bool Feed::takeKeyFrameWish() {
    return std::exchange(_wantsKeyFrame, false);
}

void divideBudget(std::span<Share> shares, int64_t budget) {
    int64_t total = 0;
    for (Share& share : shares) {
        share.granted = {std::min(share.wanted.spatial, share.profile->spatialLayers - 1), share.wanted.level};
        total += costOf(share);
    }
    while (total > std::max<int64_t>(budget, 0)) {
        Share& dearest = *std::ranges::max_element(shares, {}, costOf);
        total -= costOf(dearest);
        stepDown(dearest);
        total += costOf(dearest);
    }
}

rtc::qod::LayerLevels fluentWithin(const vyx::VideoLayersProfile& camera, rtc::qod::LayerLevels levels, int64_t budget,
                                   int lossPercent) {
    const auto leastCost = [&] {
        int64_t cost = 0;
        for (int spatial = 0; spatial < camera.spatialLayers; ++spatial)
            cost +=
                costOf({.profile = &camera, .granted = {spatial, std::min<int>(levels[spatial], SlowestFluentLevel)}});
        return cost * (100 + ProtectionPercent * lossPercent) / 100;
    };
    for (int top = camera.spatialLayers - 1; top > 0 && leastCost() > budget; --top)
        levels[top - 1] = std::max(levels[top - 1], std::exchange(levels[top], 0));
    return levels;
}

} // namespace peers
