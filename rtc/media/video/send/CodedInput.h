#pragma once

#include "rtc/media/devices/video/VideoSources.h"
#include "rtc/media/video/send/EncodedFrame.h"
#include "rtc/media/video/send/SendLevels.h"

#include <utility>

namespace qivmme {

/// Gathers the units of a source whose video is coded already into frames, and passes those of the wanted layers and
/// levels. As with our own encoder, a layer begins with a key frame, and so does one that becomes the highest: until
/// the source has made one the layer is held back. It has no lock.
class CodedInput {
public:
    /// What such a source gives is H.264.
    static bool suits(VideoCodecType codec) {
        return codec == VideoCodecType::H264 || codec == VideoCodecType::H264Svc;
    }

    /// With a picture's last unit it gives the frames to be sent, from the smallest layer up.
    std::vector<EncodedFrame> add(rtc::ByteSpan unit, const MdlVideoCaptureEncoder& description, uint32_t levels,
                                  int64_t nowMs);
    /// True once after a layer has begun to wait for a key frame. Asking again would make a file that has none at its
    /// beginning start over for ever.
    bool takeKeyFrameRequest() { return std::exchange(_keyFrameWanted, false); }

private:
    enum class State { Off, AwaitingKeyFrame, Running };

    struct Layer {
        State state = State::Off;
        LevelGate gate;
    };

    bool admits(Layer& layer, const EncodedFrame& frame, int wantedLevel);

    /// The picture that is being gathered, by spatial layer.
    std::array<EncodedFrame, MaxSpatialLayers> _picture;
    std::array<Layer, MaxSpatialLayers> _layers;
    /// Of the source. A single picture may have fewer.
    int _layerCount = 1;
    int _highestLayer = -1;
    int64_t _lastCaptureMs = 0;
    bool _keyFrameWanted = false;
};

} // namespace qivmme
