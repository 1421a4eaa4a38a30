#pragma once

#include "rtc/sessions/mnf/Unit.h"

namespace rtc::mnf {

/// Reference picture selection, for all payload types at once. We never want it for plain H.264.
class RpsiUnit final : public Unit {
public:
    RpsiUnit(bool wanted, const CodecUnit& codecs) : _codecs(codecs), _on{.local = wanted} {}

    const char* name() const override { return "Video RPSI"; }
    void read(const sdp::Media& offer) override;
    void negotiate() override { _on.negotiated = _on.local && _on.remote; }
    /// Gives every video stream the feedback profile.
    void fill(sdp::Media& media, Phase phase) const override;
    bool apply(uint32_t streamId, Phase phase) override;

private:
    const CodecUnit& _codecs;
    Negotiable<bool> _on;
};

} // namespace rtc::mnf
