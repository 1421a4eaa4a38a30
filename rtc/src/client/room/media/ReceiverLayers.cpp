#include "rtc/src/client/room/media/ReceiverLayers.h"

#include "rtc/src/client/room/media/AdaptationRules.h"

#include <algorithm>
#include <utility>

namespace vyx {

void ReceiverLayers::request(const VideoLayersProfile& profile, const LayerLevels& levels) {
    const auto first = std::find_if(levels.begin(), levels.end(), [](uint8_t level) { return level != 0; });
    _requested = first == levels.end() ? Layer{}
                                       : Layer{std::min<int>(first - levels.begin(), profile.spatialLayers - 1),
                                               std::min<int>(*first, MaxTemporalLevel)};
}

uint32_t ReceiverLayers::choose(const VideoLayersProfile& profile, uint32_t budget, uint32_t frameRate) {
    for (int spatial = _requested.spatial; spatial >= 0; --spatial) {
        for (int temporal = _requested.temporal; temporal >= 1; --temporal) {
            const uint64_t cost = uint64_t(profile.rate(spatial, temporal)) * frameRate / FullFrameRate;
            if (cost >= budget)
                continue;
            _keyFrameWanted |= spatial != _chosen.spatial || _chosen.temporal == 0;
            _chosen = {spatial, temporal};
            return cost;
        }
    }
    _chosen = {};
    return 0;
}

bool ReceiverLayers::passes(int layerId, LayerFlags flags) {
    if (_sent.spatial != _chosen.spatial) {
        if (flags.isSwitchingPoint)
            _sent = _chosen;
    } else if (_chosen.temporal < _sent.temporal || layerId <= std::max(_sent.temporal, 1)) {
        _sent = _chosen;
    }
    return std::min(_sent.spatial, flags.highestSpatial) == flags.spatial && layerId <= _sent.temporal;
}

bool ReceiverLayers::takeKeyFrameWish() {
    return std::exchange(_keyFrameWanted, false);
}

} // namespace vyx
