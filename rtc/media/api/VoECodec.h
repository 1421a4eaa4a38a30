#pragma once

#include "rtc/media/api/VoiceTypes.h"

namespace qivmme {

class VoECodec {
public:
    virtual ~VoECodec() = default;

    virtual int NumOfCodecs() = 0;
    virtual int GetCodec(int index, AudioCodec& codec) = 0;

    /// Also while sending.
    virtual int SetSendCodec(int channel, const AudioCodec& codec) = 0;
    /// Fails before the first SetSendCodec.
    virtual int GetSendCodec(int channel, AudioCodec& codec) = 0;
    /// The codec of the speech last received; fails when there was none.
    virtual int GetRecCodec(int channel, AudioCodec& codec) = 0;
    /// Moves the codec to this payload type, in place of whichever had it. A new channel knows the listed types.
    virtual int SetRecPayloadType(int channel, const AudioCodec& codec) = 0;

    /// On: pauses in speech are not sent, or only as comfort noise.
    virtual int SetVADStatus(int channel, bool on) = 0;
    /// For codecs of 16000 or 32000 Hz; those of 8000 Hz use type 13.
    virtual int SetSendCNPayloadType(int channel, int payloadType, int frequency) = 0;

    /// Hybrid lets Opus choose its mode and bandwidth; else it keeps to speech coding.
    virtual int SetOpusMode(int channel, bool hybrid) = 0;
    // Octet-aligned until set.
    virtual int SetAMREncFormat(int channel, AmrFormat format) = 0;
    virtual int SetAMRDecFormat(int channel, AmrFormat format) = 0;
    virtual int SetAMRWbEncFormat(int channel, AmrFormat format) = 0;
    virtual int SetAMRWbDecFormat(int channel, AmrFormat format) = 0;

    /// Adaptive send rate: the rate follows the loss that the peer reports. With `adaptCodecRate` the codec's own rate
    /// moves; without it only the packet length does.
    virtual int SetAudioArs(int channel, bool on, bool adaptCodecRate) = 0;
    /// The range of the rate on the wire, IP, UDP and RTP headers included.
    virtual int SetAudioArsParams(int channel, int lowBitRate, int highBitRate) = 0;
    /// Those now in force.
    virtual int GetCodecRateAndFrameLength(int channel, int& bitRate, int& packetMs) = 0;
};

} // namespace qivmme
