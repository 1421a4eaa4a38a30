#include "rtc/mvd/stream/StreamTexts.h"

#include "rtc/mvd/core/Log.h"

namespace rtc::mvd {
namespace {

// clang-format off
constexpr std::string_view WholeLabels[] = {
    "Sent Statistics:", "  Packets:", "  Lost:", "  Lost Ratio:", "  Jitter:", "  FPS/Key-F/SLI-F:", "  Resolution:",
    "  Bitrate/Setrate:", "    FEC:", "    NACK:", "    QP:",
    "Received Statistics:", "  Packets:", "  Lost:", "  Lost Ratio:", "  Jitter:", "  Framerate:", "  Resolution:",
    "  Bitrate:", "  Codec:",
    "General Statistics:", "  Capture Res:", "  Capture Fr:", "  Render Fr:", "  RTT:", "  Netw Status:", "  CPU Load:",
    "Configuration:", "  Capture:", "  Local IP:", "  Local Port:", "  Remote IP:", "  Remote Port:", "  RTCP Mux:",
    "  SRTP:", "  Codec:", "  Payload:", "  Bitrate:", "  Framerate:", "  Resolution:", "  FEC:", "  FIR:",
    "  Key Interval:", "    Repeat:", "  NACK:", "  RTX:", "  TMMBR:", "  RPSI:", "  Small NALU:", "  ARS:",
    "    BR Min:", "    BR Max:", "    FR Min:", "    FR Max:", "  Res. Ctrl:", "  Fr Ctrl:", "  CPU Load Ctrl:",
    "    Target:", "  Bw Efficient:", "  Error Conceal:", "  Enhance color:", "  Boost bright:", "  Boost contrast:",
    "  RTP Ext:", "  Render Name:",
};
constexpr std::string_view SentLabels[] = {
    "  Packets:", "  Capture Fr:", "  FPS/IDR:", "  Resolution:", "  Bitrate/Setrate:", "    QP:",
};
constexpr std::string_view ReceivedLabels[] = {
    "  Packets:", "  Bitrate:", "  FPS/FIR:", "  Resolution:", "  Render FR:",
};
// clang-format on
static_assert(std::size(WholeLabels) == static_cast<size_t>(Row::RenderName) + 1);

} // namespace

StreamTexts::StreamTexts() : _whole(WholeLabels), _sent(SentLabels), _received(ReceivedLabels) {
    for (const Row row : {Row::FecRate, Row::NackRate, Row::Qp, Row::Capture, Row::RtpExtensions})
        set(row, NotAvailable);
    set(SentRow::Qp, NotAvailable);
}

void StreamTexts::log() const {
    _whole.writeTo(mvdLog);
}

} // namespace rtc::mvd
