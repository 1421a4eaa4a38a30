#pragma once

#include "rtc/media/video/h264/NalUnit.h"
#include "rtc/media/video/receive/PartialFrame.h"

namespace qivmme {

/// Knows what the decoder has been given, and so which frames it can take: one whose reference it lacks would stop it
/// until the next key frame.
class ReferenceTracker {
public:
    /// What a whole frame needs; worked out once, since it may be asked about often.
    struct Needs {
        std::optional<h264::LayerHeader> layer;
        uint16_t firstSequence = 0;
        bool keyFrame = false;
        bool hasParameterSet = false;
        /// The beginning of its first slice.
        rtc::Bytes sliceHead{};
    };

    static Needs needsOf(const ReceivedFrame& frame);
    bool canDecode(const Needs& needs) const;
    /// Whether it can be decoded, and the stream goes on from it, without the frames that wait before it.
    bool canSkipTo(const Needs& needs) const;
    /// Whether the stream goes on without a frame of this layer, once the next frame of the lowest level has come.
    bool canDoWithout(const std::optional<h264::LayerHeader>& layer) const;
    void onDecoded(const ReceivedFrame& frame, const Needs& needs);
    /// Only a key frame can follow.
    void breakChain() { _hasChain = false; }

private:
    bool hasDecoded(uint8_t spatialLayer, uint16_t number) const;
    bool followsInPlainStream(const Needs& needs) const;

    bool _hasChain = false;

    // Layered video: the frames from the last one of the lowest level on.
    uint8_t _spatialLayer = 0;
    std::vector<uint16_t> _decoded;

    // Plain H.264.
    uint16_t _lastSequence = 0;
    bool _hasParameterSet = false;
    std::optional<h264::SliceLayout> _sliceLayout;
    std::optional<uint32_t> _lastReferenceFrameNum;
};

} // namespace qivmme
