#pragma once

#include "rtc/sessions/mnf/Unit.h"

namespace rtc::mnf {

/// Telephone events (RFC 4733). Once an offer has come without them, they stay off for the rest of the call.
class DtmfUnit final : public Unit {
public:
    explicit DtmfUnit(uint8_t payloadType) : _payloadType{.local = payloadType} {}

    const char* name() const override { return "DTMF"; }
    void read(const sdp::Media& offer) override;
    void negotiate() override;
    void fill(sdp::Media& media, Phase phase) const override;
    bool apply(uint32_t streamId, Phase phase) override;

private:
    Negotiable<std::optional<uint8_t>> _payloadType;
};

} // namespace rtc::mnf
