#pragma once

#include "rtc/mme/common/StatisticsText.h"

#include <array>

namespace rtc::mvc {

/// The rows of a stream's statistics text that have a value.
namespace row {
enum : size_t {
    SentPackets = 2,
    SentLost,
    SentLossRatio,
    SentJitter,
    SentBitRate,
    SentFecRate,
    RecvPackets = 9,
    RecvLost,
    RecvLossRatio,
    RecvJitter,
    RecvBitRate,
    Rtt = 15,
    NetworkStatus,
    Mic = 18,
    MicChannelMute,
    MicSystemMute,
    Speaker,
    SpeakerChannelMute,
    SpeakerSystemMute,
    LocalIp,
    LocalPort,
    RemoteIp,
    RemotePort,
    RtcpMux,
    Srtp,
    Codec,
    Payload,
    CodecBitRate,
    PacketLength,
    Nack,
    FecRed,
    Aec,
    AecMode,
    Agc,
    AgcMode,
    AgcTarget,
    RxAgc,
    RxAgcMode,
    RxAgcTarget,
    Vad,
    VadMode,
    Anr,
    AnrMode,
    Ars,
    ArsLow,
    ArsHigh,
};
} // namespace row

// clang-format off
inline constexpr std::array<std::string_view, row::ArsHigh> StatisticsLabels{
    "Sent Statistics:", "  Packets:", "  Lost:", "  Lost Ratio:", "  Jitter:", "  Bitrate:", "      FEC:",
    "Received Statistics:", "  Packets:", "  Lost:", "  Lost Ratio:", "  Jitter:", "  Bitrate:",
    "General statistics:", "  RTT:", "  Netw Status:",
    "Configuration:",
    "  Mic:", "    Channel Mute:", "    System Mute:",
    "  Spk:", "    Channel Mute:", "    System Mute:",
    "  Local IP:", "  Local Port:", "  Remote IP:", "  Remote Port:", "  RTCP Mux:", "  SRTP:",
    "  Codec:", "  Payload:", "  Bitrate:", "  Pkt Len:", "  Nack:", "  FEC/RED:",
    "  AEC:", "    Mode:",
    "  AGC:", "    Mode:", "    Target:",
    "  Rx AGC:", "    Mode:", "    Target:",
    "  VAD:", "    Mode:",
    "  ANR:", "    Mode:",
    "  ARS:", "    BR Min:", "    BR Max:",
};
// clang-format on

} // namespace rtc::mvc
