#pragma once

#include "rtc/media/api/VideoTypes.h"

#include <vector>

// From a send codec to the size, frame rate and bit rate of each spatial layer.
namespace qivmme {

/// From the smallest layer up.
using LayerPlan = std::vector<SpatialLayer>;

/// What the rate control wants of the whole stream.
struct EncodeTarget {
    uint32_t kbps = 0;
    int frameRate = 0;
    /// Of the top layer; 0 leaves it as planned.
    int width = 0;
    int height = 0;
};

bool isValidSendCodec(const VideoCodec& codec);

/// The layers as the codec describes them, at its start rate.
LayerPlan configuredLayers(const VideoCodec& codec);

/// The adaptive aspect: leaves out layers that are larger than the source, but keeps two, and gives the rest the
/// proportions `aspect` without enlarging the source. See ViECodec::EnableAdaptiveAspect.
LayerPlan fittedToSource(LayerPlan layers, int sourceWidth, int sourceHeight, float aspect);

/// `codec` is the one that the layers came from. They keep their shares of its rate.
LayerPlan adaptedTo(LayerPlan layers, const VideoCodec& codec, const EncodeTarget& target);

} // namespace qivmme
