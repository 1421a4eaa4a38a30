#pragma once

#include "rtc/mvd/MvdCodec.h"
#include "rtc/sessions/profiles/MediaSettings.h"
#include "rtc/sessions/sdp/Attributes.h"
#include "rtc/sessions/sdp/FormatParameters.h"

namespace rtc::mnf {

/// What this device wishes to receive and is able to send, whatever the codec.
struct VideoAbility {
    sdp::ImageWish receive;
    sdp::ImageWish send;
    /// A larger picture that the peer asks for is scaled down to this. None when the device's parameter store decides.
    std::optional<uint32_t> sendArea;

    /// From the device's parameter store or, if the profile says not to use that, from the media configuration.
    static VideoAbility of(const MediaSettings& settings);
};

/// A video codec with its format parameters; only those of its own encoding count.
struct VideoCodec : sdp::Format {
    sdp::H264Parameters h264{};
    sdp::H263Parameters h263{};
    /// As "a=framesize" states it. It counts only without an "a=imageattr".
    sdp::PictureSize frameSize{};
    /// What that side wishes to receive; none without an "a=imageattr".
    std::optional<sdp::ImageWish> wish{};
    /// What we send.
    sdp::ImageWish send{};

    /// Nothing for a codec that the profile doesn't have, or has switched off.
    static std::optional<VideoCodec> fromProfile(std::string_view name, const VideoSettings& settings,
                                                 const VideoAbility& ability);
    static VideoCodec fromOffer(const sdp::Format& format, const sdp::Media& offer);

    bool isH264() const { return encoding == sdp::Encoding::H264 || encoding == sdp::Encoding::H264Svc; }
    VideoCodec agreedWith(const VideoCodec& remote, const VideoAbility& ability) const;
    void addTo(sdp::Media& media) const;
    /// Sets what this codec says of the engine's record, and leaves the rest.
    void configure(MvdCdcCfg& record, const VideoSettings& settings) const;

    bool operator==(const VideoCodec&) const = default;
};

} // namespace rtc::mnf
