#pragma once

#include "rtc/src/client/room/media/MediaRoute.h"

namespace vyx {

/// Which layer of one of our pictures a single receiver gets, in per-actor mode. It has no lock.
class ReceiverLayers {
public:
    /// A temporal level of 0 is no picture.
    struct Layer {
        int spatial = 0;
        int temporal = 0;

        bool operator==(const Layer&) const = default;
    };

    /// The receiver's wish, of which the lowest layer counts.
    void request(const VideoLayersProfile& profile, const LayerLevels& levels);
    /// Chooses the best layer up to the wish that costs less than `budget`, and gives its cost. The profile's rates
    /// hold for 30 frames a second.
    uint32_t choose(const VideoLayersProfile& profile, uint32_t budget, uint32_t frameRate);
    Layer chosen() const { return _chosen; }

    /// Whether the packet goes to the receiver. A new spatial layer begins at a switching point, a higher frame rate at
    /// a frame that the receiver gets anyway.
    bool passes(int layerId, LayerFlags flags);

    void wantKeyFrame() { _keyFrameWanted = true; }
    bool takeKeyFrameWish();

private:
    Layer _requested;
    Layer _chosen;
    Layer _sent{.spatial = -1};
    bool _keyFrameWanted = false;
};

} // namespace vyx
