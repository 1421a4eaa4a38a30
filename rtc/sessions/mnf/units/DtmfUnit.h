#pragma once

#include "rtc/sessions/mnf/Unit.h"

namespace rtc::mnf {

/// Telephone events (RFC 4733). Once an offer has come without any that we can send, they stay off for the rest of the
/// call.
class DtmfUnit final : public Unit {
public:
    DtmfUnit(uint8_t payloadType, const CodecUnit& codecs);

    const char* name() const override { return "DTMF"; }
    void read(const sdp::Media& offer) override;
    /// After the codecs.
    void negotiate() override;
    void fill(sdp::Media& media, Phase phase) const override;
    bool apply(uint32_t streamId, Phase phase) override;

private:
    std::optional<sdp::Format> offeredAt(uint32_t clockRate) const;

    const CodecUnit& _codecs;
    Negotiable<std::optional<sdp::Format>> _format;
    std::vector<sdp::Format> _offered;
};

} // namespace rtc::mnf
