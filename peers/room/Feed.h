#pragma once

#include "rtc/src/client/qod/QodPacket.h"
#include "rtc/src/client/qod/QodcPacket.h"
#include "rtc/src/utils/MediaProfile.h"

#include <span>

namespace peers {

/// One spatial layer up to a temporal level, of which 0 is no picture.
struct Layer {
    int spatial = 0;
    int level = 0;

    bool operator==(const Layer&) const = default;
};

/// One member's subscription to one picture, and which of its packets are forwarded.
class Feed {
public:
    /// As the member has asked.
    Layer subscribed;

    Layer granted() const { return _granted; }
    /// True when the source must now send a key frame.
    bool grant(Layer layer);

    /// The granted layer, or the sender's highest if that is lower. Another spatial layer begins with a key frame.
    bool passes(const rtc::qod::QodHeader& packet);
    /// Whether packets of the right layer have been held back for want of a key frame, since it was last asked.
    bool takeKeyFrameWish();

private:
    Layer _granted;
    Layer _forwarded;
    bool _wantsKeyFrame = false;
};

/// A picture that a member wants, and what it is to get.
struct Share {
    const vyx::VideoLayersProfile* profile = nullptr;
    bool isScreen = false;
    Layer wanted{};
    Layer granted{};
};

/// Lowers the dearest picture step by step until all fit into `budget` bit/s. A camera gives up frame rate down to
/// 8 a second and then size; a screen gives up all its frame rate first.
void divideBudget(std::span<Share> shares, int64_t budget);

/// What to ask of a camera whose upload has `budget` bit/s, from which the client also takes what it needs against the
/// loss. A client that is short of rate keeps its picture's size down to two frames a second, so a layer that doesn't
/// fit with 8 gives way to the one below.
rtc::qod::LayerLevels fluentWithin(const vyx::VideoLayersProfile& camera, rtc::qod::LayerLevels levels, int64_t budget,
                                   int lossPercent);

} // namespace peers
