#pragma once

#include "rtc/mme/common/StatisticsText.h"

namespace rtc::mvd {

/// The rows of a stream's whole text, in their order.
// clang-format off
enum class Row {
    SentHeading, SentPackets, SentLost, SentLostRatio, SentJitter, SentFrames, SentResolution, SentBitrate, FecRate,
    NackRate, Qp,
    ReceivedHeading, ReceivedPackets, ReceivedLost, ReceivedLostRatio, ReceivedJitter, ReceivedFrameRate,
    ReceivedResolution, ReceivedBitrate, ReceivedCodec,
    GeneralHeading, CaptureResolution, CaptureFrameRate, RenderFrameRate, Rtt, NetworkStatus, CpuLoad,
    ConfigurationHeading, Capture, LocalIp, LocalPort, RemoteIp, RemotePort, RtcpMux, Srtp, Codec, Payload, Bitrate,
    FrameRate, Resolution, Fec, Fir, KeyInterval, KeyRepeat, Nack, Rtx, Tmmbr, Rpsi, SmallNalu, Ars, MinBitrate,
    MaxBitrate, MinFrameRate, MaxFrameRate, ResolutionControl, FrameRateControl, CpuControl, CpuTarget,
    BandwidthEfficient, ErrorConcealment, EnhanceColor, BoostBrightness, BoostContrast, RtpExtensions, RenderName,
};
// clang-format on

/// The rows of the two short texts.
enum class SentRow { Packets, CaptureFrameRate, Frames, Resolution, Bitrate, Qp };
enum class ReceivedRow { Packets, Bitrate, Frames, Resolution, RenderFrameRate };

inline constexpr std::string_view NotAvailable = "N/A";

constexpr const char* onOff(bool on) {
    return on ? "on" : "off";
}

/// A stream's three statistics texts.
class StreamTexts {
public:
    StreamTexts();

    void set(Row row, std::string_view value) { _whole.set(number(row), value); }
    void set(SentRow row, std::string_view value) { _sent.set(number(row), value); }
    void set(ReceivedRow row, std::string_view value) { _received.set(number(row), value); }
    void set(auto row, int64_t value) { set(row, std::to_string(value)); }

    std::string whole() const { return _whole.text(); }
    std::string sent() const { return _sent.text(); }
    std::string received() const { return _received.text(); }
    std::string configuration() const { return _whole.text(number(Row::Codec)); }

    /// Writes the whole text to the log.
    void log() const;

private:
    static size_t number(auto row) { return static_cast<size_t>(row) + 1; }

    StatisticsText _whole;
    StatisticsText _sent;
    StatisticsText _received;
};

} // namespace rtc::mvd
