#pragma once

#include "rtc/media/devices/video/I420Frame.h"

#include <string>
#include <string_view>

// The engine's side of the device layer: frames come in under a source's name and go to its subscribers; pictures go
// out under a render id to the views that show it. Delivery is a plain call on the sender's thread; any thread may
// call.

/// Describes a coded unit that takes the place of a picture.
struct MdlVideoCaptureEncoder {
    static constexpr uint64_t LastOfRecord = 1ULL << 32;
    static constexpr uint64_t EndOfFrame = 1ULL << 33;
    static constexpr uint64_t SwitchingPoint = 1ULL << 40;
    static constexpr uint64_t KeyFrameWanted = 1ULL << 41; ///< set by a subscriber, cleared by the source

    std::string codecName = "H264-SVC";
    /// Bits 0-15 are the unit's length, 16-27 its layer info word; the rest are the flags above.
    uint64_t flags = 0;

    size_t length() const { return flags & 0xFFFF; }
    uint32_t infoWord() const { return flags >> 16 & 0xFFF; }
    /// Whether it is the last unit of a picture's last layer.
    bool endsPicture() const { return (flags & LastOfRecord) != 0 && (flags & EndOfFrame) != 0; }
};

/// Feeds the source `captureId`. Without `encoder`, `bytes` is one I420 picture, to be turned by the sum of the two
/// angles; with it, one coded unit. `face` is 2 for a back camera, 1 for a front one, else 0. Gives 0 when the input is
/// sound, also when nobody listens.
int Mdl_VideoCaptureInput(std::string_view captureId, int face, int imageAngle, int captureOrientation, int width,
                          int height, rtc::ByteSpan bytes, MdlVideoCaptureEncoder* encoder);

namespace qivmme {

/// Feeds the source of that name, and shows the frame under the same name as its preview. A capture time of 0 becomes
/// now. False for a bad name or no picture.
bool inputFrame(std::string_view source, I420Frame frame);

/// Shows the picture in every view that has this render id. False for a bad id or no picture.
bool renderFrame(std::string_view renderId, const I420Frame& frame);

/// A subscriber's calls come one at a time and hold up the source, so they should only hand the frame on.
class VideoSourceSink {
public:
    virtual ~VideoSourceSink() = default;
    virtual void onFrame(const I420Frame& frame) = 0;
    /// `unit` is valid during the call. Set KeyFrameWanted in `encoder` to ask for a key frame.
    virtual void onCodedUnit(rtc::ByteSpan /*unit*/, int /*width*/, int /*height*/,
                             MdlVideoCaptureEncoder& /*encoder*/) {}
};

/// While it lives, `sink` gets what the source delivers, whether that runs already or starts later. The destructor
/// waits for a call that is running on another thread.
class VideoSourceSubscription {
public:
    VideoSourceSubscription(std::string_view source, VideoSourceSink& sink);
    ~VideoSourceSubscription();
    VideoSourceSubscription(const VideoSourceSubscription&) = delete;
    VideoSourceSubscription& operator=(const VideoSourceSubscription&) = delete;

    /// False when the name was refused.
    explicit operator bool() const { return _id != 0; }

private:
    uint64_t _id = 0;
};

} // namespace qivmme
