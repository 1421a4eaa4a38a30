#pragma once

#include "rtc/media/api/VoiceTypes.h"
#include "rtc/media/audio/channel/VoicePayload.h"
#include "rtc/media/rtp/Sender.h"

namespace qivmme::audio {

/// What a channel has for the world outside, since it was last asked.
struct ChannelOutput {
    std::vector<rtp::OutgoingPacket> packets;
    /// In place of packets, for the format "adts".
    std::vector<VoicePayload> bareFrames;
    std::optional<rtp::OutgoingPacket> keepAlive;
    std::optional<rtc::Bytes> rtcp;
    std::vector<rtp::RtcpApp> applicationPackets;
    std::vector<VoiceEvent> events;
    bool fileEnded = false;
};

} // namespace qivmme::audio
