#pragma once

#include "rtc/sessions/mnf/Unit.h"

namespace rtc::mnf {

/// Redundant audio (RFC 2198) or, for video, the same wrapping around ULPFEC (RFC 5109).
class RedUnit final : public Unit {
public:
    RedUnit(const VoiceSettings& settings, const std::vector<sdp::Format>& codecs);
    RedUnit(const VideoSettings& settings, const std::vector<sdp::Format>& codecs);

    const char* name() const override { return _medium == Medium::Audio ? "Audio Red" : "Video Red"; }
    void read(const sdp::Media& offer) override;
    void negotiate() override;
    void fill(sdp::Media& media, Phase phase) const override;
    bool apply(uint32_t streamId, Phase phase) override;

    /// Nothing while RED is off.
    std::optional<uint8_t> payloadType(Phase phase) const;
    /// Whether we would offer RED or FEC under this payload type.
    bool reserves(uint8_t payloadType) const;

private:
    struct Use {
        std::optional<sdp::Format> red;
        std::optional<sdp::Format> fec;
        /// The payload types that may travel inside.
        std::vector<uint8_t> carried;
    };

    bool applyToVoice(uint32_t streamId, Phase phase) const;
    bool applyToVideo(uint32_t streamId, Phase phase) const;

    const Medium _medium;
    Negotiable<Use> _use;
};

} // namespace rtc::mnf
