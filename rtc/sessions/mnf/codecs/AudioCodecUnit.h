#pragma once

#include "rtc/sessions/mnf/Unit.h"
#include "rtc/sessions/mnf/codecs/AudioCodec.h"

namespace rtc::mnf {

/// The voice codecs that both sides have and this device can afford, in the offer's order, and the packet time.
class AudioCodecUnit final : public CodecUnit {
public:
    AudioCodecUnit(const Context& context, const std::vector<std::string>& names);

    const char* name() const override { return "Audio Codec"; }
    void read(const sdp::Media& offer) override;
    void negotiate() override;
    void fill(sdp::Media& media, Phase phase) const override;
    bool apply(uint32_t streamId, Phase phase) override;

    std::vector<sdp::Format> formats(Phase phase) const override;
    bool hasChanged() const override;
    /// All of ours, whether the device can afford them or not.
    std::vector<sdp::Format> localFormats() const { return {_codecs.local.begin(), _codecs.local.end()}; }

private:
    std::vector<AudioCodec> codecs(Phase phase) const;
    std::vector<AudioCodec> affordable(std::vector<AudioCodec> codecs) const;
    void chooseSendCodec(uint32_t streamId, const AudioCodec& codec) const;

    const Context& _context;
    Negotiable<std::vector<AudioCodec>> _codecs;
    Negotiable<uint32_t> _packetTime;
    Negotiable<uint32_t> _maxPacketTime;
    /// What the engine stream has been given of a negotiation.
    std::vector<AudioCodec> _applied;
};

} // namespace rtc::mnf
