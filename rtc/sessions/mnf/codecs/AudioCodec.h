#pragma once

#include "rtc/sessions/profiles/MediaSettings.h"
#include "rtc/sessions/sdp/Attributes.h"
#include "rtc/sessions/sdp/FormatParameters.h"

namespace rtc::mnf {

/// A voice codec with its format parameters; only those of its own encoding count.
struct AudioCodec : sdp::Format {
    bool g729AnnexB = false;
    /// 20 or 30.
    uint32_t ilbcFrameMs = 30;
    sdp::AmrParameters amr{};
    sdp::OpusParameters opus{};

    /// Nothing for a codec that the profile doesn't have, or has switched off.
    static std::optional<AudioCodec> fromProfile(std::string_view name, const VoiceSettings& settings);
    static AudioCodec fromOffer(const sdp::Format& format, const sdp::Media& offer);

    bool isAmr() const { return encoding == sdp::Encoding::Amr || encoding == sdp::Encoding::AmrWb; }
    /// Nothing when the two can't understand each other.
    std::optional<AudioCodec> agreedWith(const AudioCodec& remote) const;
    void addTo(sdp::Media& media) const;
    /// Configures the voice stream's entry for this codec. `packetTime` is in milliseconds.
    bool applyTo(uint32_t streamId, uint32_t packetTime) const;

    bool operator==(const AudioCodec&) const = default;
};

/// Leaves those that a device of that level can afford beside its video, with the best of them first: 0 only G.711, 1
/// everything but Opus, 2 all.
void keepAffordable(std::vector<AudioCodec>& codecs, uint32_t deviceLevel);

} // namespace rtc::mnf
