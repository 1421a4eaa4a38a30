#pragma once

#include "rtc/sessions/mnf/Unit.h"

namespace rtc::mnf {

/// A feature that one line announces: a kind of RTCP feedback, or else a flag attribute.
struct Feature {
    const char* logPrefix;
    const char* flag = nullptr;
    const char* feedbackType = nullptr;
    /// Null when any will do.
    const char* feedbackParameter = nullptr;
};

inline constexpr Feature RtcpMux{.logPrefix = "Pmux", .flag = "rtcp-mux"};
inline constexpr Feature Nack{.logPrefix = "Nack", .feedbackType = "nack"};
inline constexpr Feature Tmmbr{.logPrefix = "Tmmbr", .feedbackType = "ccm", .feedbackParameter = "tmmbr"};

/// A feature that is on when both sides want it.
class SwitchUnit final : public Unit {
public:
    using Enable = int (*)(uint32_t streamId, bool enable);

    SwitchUnit(const char* name, const Feature& feature, bool wanted, Enable enable);

    const char* name() const override { return _name; }
    void read(const sdp::Media& offer) override;
    void negotiate() override { _on.negotiated = _on.local && _on.remote; }
    void fill(sdp::Media& media, Phase phase) const override;
    bool apply(uint32_t streamId, Phase phase) override { return _enable(streamId, _on.in(phase)) == 0; }

private:
    const char* const _name;
    const Feature _feature;
    const Enable _enable;
    Negotiable<bool> _on;
};

} // namespace rtc::mnf
