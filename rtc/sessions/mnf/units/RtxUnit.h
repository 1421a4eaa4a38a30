#pragma once

#include "rtc/sessions/mnf/units/RedUnit.h"

namespace rtc::mnf {

/// Retransmissions under payload types of their own (RFC 4588): one for each video codec, and one for RED.
class RtxUnit final : public Unit {
public:
    RtxUnit(bool wanted, const CodecUnit& codecs, const RedUnit& red);

    const char* name() const override { return "Video Rtx"; }
    void read(const sdp::Media& offer) override;
    /// After the codecs and RED.
    void negotiate() override;
    void fill(sdp::Media& media, Phase phase) const override;
    bool apply(uint32_t streamId, Phase phase) override;

private:
    struct Pair {
        uint8_t associated;
        uint8_t rtx;
    };

    /// Those of the codecs, then that of RED.
    std::vector<uint8_t> mediaPayloadTypes(Phase phase) const;

    const CodecUnit& _codecs;
    const RedUnit& _red;
    Negotiable<std::vector<Pair>> _pairs;
};

} // namespace rtc::mnf
