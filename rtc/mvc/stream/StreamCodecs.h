#pragma once

#include "rtc/mvc/engine/Codecs.h"
#include "rtc/mvc/stream/AdaptiveRate.h"
#include "rtc/mvc/stream/StreamProcessing.h"
#include "rtc/mvc/stream/StreamProtection.h"

namespace rtc::mvc {

/// The codecs that a stream may receive, and the one that it sends. Entries are changed, but never added or removed.
class StreamCodecs {
public:
    /// What is applied anew with every send codec.
    struct Dependents {
        StreamProtection& protection;
        AdaptiveRate& adaptiveRate;
        StreamProcessing& processing;
    };

    /// With `sendsFrames` the stream is a live push: bare frames of the microphone and all that is played.
    StreamCodecs(StreamChannel& channel, CodecTable table, bool sendsFrames, Dependents dependents);

    int SetCdc(const MvcCdcCfg& codec);
    int GetCdc(const std::string& name, MvcCdcCfg& codec) const;
    int GetSendCdc(MvcCdcCfg& codec) const;
    int SetCdcParm(const std::string& name, uint32_t value);
    /// Knows only "g729.annexb".
    int GetCdcParm(std::string_view name, uint32_t& value) const;
    /// Comfort noise at 16000 or 32000 Hz.
    int SetCnPayload(uint32_t payloadType, int frequency);
    int RedSetParm(std::vector<uint8_t> payloadTypes);

    /// The choice is kept even when it is refused.
    int SetSendPayload(uint32_t payloadType);
    uint32_t chosenPayload() const { return _sendPayload; }
    /// What the engine sends.
    int GetSendPayload(uint32_t& payloadType) const;

    /// For a new channel: every entry as a receive payload.
    void registerAtOpen();
    void registerAtResumption();

private:
    const MvcwCdcEntry* findByPayload(uint32_t payloadType) const;
    /// An entry that the engine doesn't know is passed over.
    bool registerForReceiving(const MvcwCdcEntry& entry);
    void registerWithEngine(const MvcwCdcEntry& entry, const char* operation = __builtin_FUNCTION());
    const MvcwCdcEntry* entryInsideRed(uint32_t redPayloadType);
    int startSending(const MvcwCdcEntry& entry);
    void applyFormat(MVC_ENCODING encoding);
    void noteSendCodec();

    StreamChannel& _channel;
    qivmme::VoECodec& _codecs;
    CodecTable _table;
    const bool _sendsFrames;
    const Dependents _dependents;
    uint32_t _sendPayload = 0;
    std::vector<uint8_t> _redPayloads;
    bool _amrOctetAligned = true;
    bool _amrWbOctetAligned = true;
    bool _opusHybrid = false;
};

} // namespace rtc::mvc
