#include "rtc/mtc/features/CallReport.h"

#include "rtc/arc/ArcConfig.h"
#include "rtc/mme/MmeDevice.h"
#include "rtc/mtc/MtcInit.h"
#include "rtc/sessions/rse/RseCallApi.h"
#include "rtc/src/xml/XmlElement.h"

namespace rtc::mtc {
namespace {

XmlElement group(const char* name, std::vector<XmlElement> children) {
    return {.name = name, .children = std::move(children)};
}

XmlElement number(const char* name, int64_t value) {
    return {name, std::to_string(value)};
}

XmlElement videoOf(const MvdSessionReport& video) {
    const std::string size = std::to_string(video.width) + "*" + std::to_string(video.height);
    return group(
        "VIDEO",
        {{"CODEC", video.codecName},
         {"ADDR", video.remoteAddress},
         number("RTT", video.rttMs),
         group("RCV", {number("LOSS-RATE", video.lossPerMille), number("JITTER", video.jitterMs),
                       number("RENDER-FPS", video.receivedFrameRate), number("Br-kbps", video.receivedBitRate)}),
         group("SEND",
               {{"MAX-RESO", size}, number("FPS", video.sentFrameRate), number("Br-kbps", video.sentBitRate)})});
}

XmlElement voiceOf(const MvcSessionReport& voice) {
    return group("VOICE",
                 {{"CODEC", voice.codecName},
                  {"ADDR", voice.remoteAddress},
                  number("RTT", voice.rttMs),
                  group("RCV", {number("LOSS-RATE", voice.lossPerMille), number("JITTER", voice.jitterMs)}),
                  group("SEND", {number("Br-kbps", voice.sentBitRate), number("PACKET-LEN", voice.packetTime)})});
}

} // namespace

std::string callReport(MTC_CALL_ID id, const CallRecord& record) {
    XmlElement report{"SESSION-STATISTICS"};
    report.add("VER", Mtc_GetVersion());
    report.add("APPKEY", Arc_CfgGetAppKey());
    report.add("SESSION").children = {{"CALL-ID", record.callId},
                                      {"CALLER-URI", record.caller},
                                      {"CALLEE-URI", record.callee},
                                      {"IS-ORIGIN", record.isOrigin ? "YES" : "NO"},
                                      number("BEGIN-TIME", record.beginTime),
                                      number("DURATION-TIME", record.duration)};
    report.add("NETWORK").children = {{"TYPE", "UNKNOWN"}, {"IPADDR", "0.0.0.0"}};
    report.add("DEVICE").children = {{"NAME", Mme_OsGetHwMachine()}, number("OS_VERSION", Mme_OsGetVersion())};
    if (const auto video = Rse_ConnGetVideoReport(id); video && !video->codecName.empty())
        report.children.push_back(videoOf(*video));
    if (const auto voice = Rse_ConnGetAudioReport(id); voice && !voice->codecName.empty())
        report.children.push_back(voiceOf(*voice));
    report.add("ARC").children = {{"EP", Rse_SessGetArcSts(id, "EpAddr").value_or("")},
                                  {"CP", Rse_SessGetArcSts(id, "CpAddr").value_or("")},
                                  {"REPORT", Rse_SessGetArcReport(id).value_or("")}};
    return report.print();
}

} // namespace rtc::mtc
