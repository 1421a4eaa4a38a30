#pragma once

#include "rtc/mdm/Mdm.h"
#include "rtc/sessions/mnf/codecs/VideoCodec.h"
#include "rtc/sessions/mnf/units/BandwidthUnit.h"

namespace rtc::mnf {

/// The video codecs that both sides have, in the offer's order, each with the picture size and the rates that we send.
class VideoCodecUnit final : public CodecUnit {
public:
    VideoCodecUnit(const Context& context, const std::vector<std::string>& names, const BandwidthUnit& bandwidth);

    const char* name() const override { return "Video Codec"; }
    void read(const sdp::Media& offer) override;
    void negotiate() override;
    void fill(sdp::Media& media, Phase phase) const override;
    bool apply(uint32_t streamId, Phase phase) override;

    std::vector<sdp::Format> formats(Phase phase) const override;
    bool hasChanged() const override;

private:
    bool applyCodec(uint32_t streamId, const VideoCodec& codec);
    void limitBitrate(uint32_t streamId, const VideoCodec& codec, uint32_t limit) const;
    /// In bit/s; 0 when the rate may adapt.
    uint32_t fixedBitrate() const { return _context.settings().video.rateControl.fixedBitrate * 1000; }

    const Context& _context;
    const BandwidthUnit& _bandwidth;
    const VideoAbility _ability;
    Negotiable<std::vector<VideoCodec>> _codecs;
    /// What the engine stream has been given of a negotiation.
    std::vector<VideoCodec> _applied;
    /// What the device can send of what the peer asks for; all 0 before a negotiation.
    MdmVideoCaps _sendCaps;
};

} // namespace rtc::mnf
