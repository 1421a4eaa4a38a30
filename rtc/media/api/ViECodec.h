#pragma once

#include "rtc/media/api/VideoObservers.h"

namespace qivmme {

/// What a channel encodes and decodes, and how its encoder adapts.
class ViECodec {
public:
    virtual ~ViECodec() = default;

    /// "H264", "H264-SVC", "I420" (for recordings only), "red" and "ulpfec".
    virtual int NumberOfCodecs() = 0;
    virtual int GetCodec(int index, VideoCodec& codec) = 0;

    /// Gives the codec's payload type its meaning; the type that the codec had before loses it.
    virtual int SetReceiveCodec(int channel, const VideoCodec& codec) = 0;
    /// Without `newChoice` only the range of bit rate and frame rate changes, and the stream runs on.
    virtual int SetSendCodec(int channel, const VideoCodec& codec, bool newChoice) = 0;
    virtual int GetSendCodec(int channel, VideoCodec& codec) = 0;

    /// The next frame is a key frame on every layer.
    virtual int SendKeyFrame(int channel) = 0;
    /// One byte for each spatial layer, layer 0 lowest: 0 switches it off, 1 to 15 is the highest temporal level sent.
    virtual int SetEncoderSendLevel(int channel, bool keyFrame, uint32_t levels) = 0;

    virtual int EnableFrameDropper(int channel, bool on) = 0;
    virtual int PreferSpatialOverTemporal(int channel, bool on) = 0;
    virtual int EnableResolutionControl(int channel, bool on) = 0;
    virtual int EnableCpuControl(int channel, bool on) = 0;
    virtual int SetCpuControlTarget(int channel, int lowPercent, int highPercent) = 0;
    virtual int EnableBrSaveMode(int channel, bool on) = 0;
    /// The transport is reliable and tells the rate itself; a rate of 0 leaves the present one.
    virtual int RUdpSetParm(int channel, bool on, uint32_t kbps) = 0;

    /// Fits the sent size to the source. `aspect` is width / height; 0 keeps the codec's, below 0 takes the source's.
    virtual int EnableAdaptiveAspect(int channel, bool on, float aspect) = 0;
    virtual int EnhanceBrightness(int channel, bool on) = 0;
    virtual int EnhanceContrast(int channel, bool on) = 0;

    /// An application item for the RTP header extension. It waits for the first picture of a new clipping
    /// (ViECapture::SetClipping) unless `alreadySent`.
    virtual int SetApplicationData(int channel, uint8_t subtype, rtc::ByteSpan data, uint8_t repeatCount,
                                   bool alreadySent) = 0;

    /// The decoder's need of a key frame goes to the decoder observer, whatever RTCP does about it.
    virtual int SetKeyFrameRequestCallbackStatus(int channel, bool on) = 0;

    virtual int RegisterDecoderObserver(int channel, ViEDecoderObserver& observer) = 0;
    virtual int DeregisterDecoderObserver(int channel) = 0;
    virtual int RegisterEncoderObserver(int channel, ViEEncoderObserver& observer) = 0;
    virtual int DeregisterEncoderObserver(int channel) = 0;
    /// From now on the channel sends no RTP packets.
    virtual int RegisterSendTransport(int channel, ViENalTransport& transport) = 0;
    virtual int RegisterDecodeProcess(int channel, ViEDecodeProcess& process) = 0;
    virtual int DeregisterDecodeProcess(int channel) = 0;
};

} // namespace qivmme
