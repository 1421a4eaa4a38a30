#pragma once

#include "rtc/media/video/ChannelObservers.h"
#include "rtc/media/video/picture/PictureSource.h"
#include "rtc/media/video/receive/PartialFrame.h"

namespace qivmme {

/// Turns a channel's whole frames into pictures, and tells its decoder observer about them. For one thread.
class DecodeStage {
public:
    DecodeStage(int channel, ChannelObservers& observers) : _channel(channel), _observers(observers) {}

    /// Any thread may subscribe.
    PictureSource& pictures() { return _pictures; }

    /// False when the decoder refuses the frame.
    bool decode(const ReceivedFrame& frame, bool enhanceColors);
    bool keepsLastFrame() const { return _decoder && _decoder->keepsLastFrame(); }
    /// To be called once a second. Gives the number of pictures in that second.
    int report();
    const VideoCodec& codec() const { return _codec; }

private:
    void noteCodec(const ReceivedFrame& frame, const I420Frame& picture);

    const int _channel;
    ChannelObservers& _observers;
    PictureSource _pictures;
    /// For frames of `_codec`.
    std::unique_ptr<VideoDecoder> _decoder;
    VideoCodec _codec;
    rtp::Orientation _orientation;
    int _errors = 0;

    // Since the last report.
    int _frames = 0;
    int _decoded = 0;
    size_t _bytes = 0;
};

} // namespace qivmme
