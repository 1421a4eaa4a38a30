#pragma once

#include "rtc/media/rate/LossProtection.h"
#include "rtc/media/rate/RateTypes.h"
#include "rtc/src/toolbox/Bytes.h"

// What the send optimizer steers. It calls these from inside its own operations, so under whatever lock guards it.
// Results are 0 for success.
namespace qivmme {

/// The encoder's side.
class OptimizedEncoder {
public:
    virtual ~OptimizedEncoder() = default;

    /// A mode may be refused.
    virtual int setMode(BitrateMode mode) = 0;
    virtual void setRates(uint32_t kbps, uint32_t frameRate) = 0;
    /// `loss` is in 1/256.
    virtual int setChannelParameters(uint8_t loss, uint32_t rttMs) = 0;
    /// How badly the encoder overshoots for its quantiser: 0 (not at all) to 8.
    virtual void setQpState(int state) = 0;
    /// On success the optimizer takes this as the size that is being encoded.
    virtual int setEncodeSize(uint32_t frameRate, EncodeSize size, int layers) = 0;
    /// Capturing takes too much of the processor.
    virtual void reduceCapture() = 0;
};

/// The side of the RTP sender.
class OptimizedSender {
public:
    /// In bit/s.
    struct SentRates {
        uint32_t video = 0;
        uint32_t nack = 0;
        uint32_t fec = 0;
    };

    virtual ~OptimizedSender() = default;

    /// Gives what is being sent at the moment.
    virtual SentRates setProtection(const Protection& protection) = 0;
    /// For the application-data header extension.
    virtual void setApplicationData(uint8_t subtype, rtc::ByteSpan data) = 0;
    virtual void sendRtcpApp(uint8_t subtype, uint32_t name, rtc::ByteSpan data) = 0;
    /// From now on loss reports must not change the rate.
    virtual void useFixedRate() = 0;
    /// Decoding takes too much of the processor: ask the peer for `fraction` of its rate, but no less than `minKbps`.
    /// A `maxKbps` of 0 means none.
    virtual void limitTmmbr(uint32_t minKbps, uint32_t maxKbps, float fraction) = 0;
};

} // namespace qivmme
