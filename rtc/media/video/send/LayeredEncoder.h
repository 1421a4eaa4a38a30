#pragma once

#include "rtc/media/video/codecs/Coding.h"
#include "rtc/media/video/send/EncodedFrame.h"
#include "rtc/media/video/send/LayerPlan.h"
#include "rtc/media/video/send/SendLevels.h"

namespace qivmme {

/// Encodes each picture once for every spatial layer that is wanted. The layers are independent streams with an encoder
/// each, so switching one costs the others no key frame. It has no thread and no lock.
class LayeredEncoder {
public:
    struct Settings {
        const Coding* coding = nullptr;
        LayerPlan layers;
        int temporalLayers = 1;
        size_t maxUnitLength = 0;
        uint32_t levels = AllSendLevels;
    };

    struct Result {
        /// Those to be sent, from the smallest layer up. A layer is missing when its frame rate or its level leaves
        /// this picture out.
        std::vector<EncodedFrame> frames;
        int qp = 0; ///< of the last of them
        bool failed = false;
    };

    /// The picture's middle fills each layer.
    Result encode(const I420Frame& picture, const Settings& settings, bool keyFrame);

    /// The level of a temporal layer: half the frame rate that it and those below it add up to.
    static int temporalLevel(int temporalLayer, int temporalLayers, float frameRate);

private:
    struct Layer {
        std::unique_ptr<VideoEncoder> encoder;
        LevelGate gate;
        /// The frames that its rate allows by now.
        double framesDue = 0;
        int64_t lastPictureMs = 0;

        bool isDue(int64_t captureMs, float frameRate, bool keyFrame);
    };

    const Coding* _coding = nullptr;
    std::array<Layer, MaxSpatialLayers> _layers;
    int _highestLayer = -1;
};

} // namespace qivmme
