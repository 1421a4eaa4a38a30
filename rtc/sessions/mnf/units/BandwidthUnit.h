#pragma once

#include "rtc/sessions/mnf/Unit.h"

namespace rtc::mnf {

/// "b=TIAS": each side says how many bit/s it can receive. 0 is no limit.
class BandwidthUnit final : public Unit {
public:
    explicit BandwidthUnit(const VideoSettings& settings)
        : _receiveLimit(settings.bandwidthDown), _sendLimit{.local = settings.bandwidthUp} {}

    const char* name() const override { return "Video Bandwidth"; }
    void read(const sdp::Media& offer) override;
    void negotiate() override;
    void fill(sdp::Media& media, Phase phase) const override;
    /// The codec unit applies the limit.
    bool apply(uint32_t, Phase) override { return true; }

    uint32_t sendLimit(Phase phase) const { return _sendLimit.in(phase); }

private:
    const uint32_t _receiveLimit;
    Negotiable<uint32_t> _sendLimit;
};

} // namespace rtc::mnf
