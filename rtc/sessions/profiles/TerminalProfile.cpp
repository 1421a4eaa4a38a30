#include "rtc/sessions/profiles/TerminalProfile.h"

#include "rtc/mme/MmeDevice.h"
#include "rtc/sessions/profiles/MediaProfile.h"
#include "rtc/sessions/profiles/Msp.h"

namespace rtc {

void TerminalProfile::validate() {
    if (const MediaSettings* media = Mnp_DbLocate()) {
        audioCodecs = CodecOrder::forVoice(media->voice.codecNames, Mme_OsGetHwMachine());
        videoCodecs = CodecOrder::forVideo(media->video.codecNames);
    }
}

ProfileTable TerminalProfile::userFields() {
    const auto forwarding = [](const char* path, Forwarding& rule) -> ProfileGroup {
        return {path, {{"On", &rule.on}, {"URI", &rule.uri}}};
    };
    ProfileTable table{
        {"USER/Base", {{"UseNameInFromHeader", &useNameInFromHeader}, {"PAIPolicy", &assertedIdentityPolicy}}},
        forwarding("USER/CallForward/Unconditional", forwardAlways),
        forwarding("USER/CallForward/OnBusy", forwardOnBusy),
        forwarding("USER/CallForward/OnNoAnswer", forwardOnNoAnswer),
        {"USER/CallForward/OnNoAnswer", {{"WaitTimeSeconds", &noAnswerSeconds}}},
        {"USER/DialPlan",
         {{"DigitMap", &digitMap},
          {"AutoDialTimeSeconds", &autoDialSeconds},
          {"PoundForDial", &poundDials},
          {"StartForIP", &starBeginsAddress}}},
    };
    audioCodecs.addFields("USER/AudioCodec", table);
    videoCodecs.addFields("USER/VideoCodec", table);
    return table;
}

ProfileTable TerminalProfile::systemFields() {
    return {
        {"USER/Expires", {{"Subscribe", &subscriptionSeconds}}},
        {"MEDIA/NAT", {{"Mode", &natMode}}},
        {"MEDIA/DTMF", {{"Type", &dtmfType}, {"Watch", &watchesDtmf}}},
        {"MEDIA/Delay", {{"Caller", &callerDelayMs}, {"Callee", &calleeDelayMs}}},
    };
}

} // namespace rtc

int Mtp_DbInit() {
    return Msp_AttachComp(std::make_unique<rtc::TerminalProfile>());
}

void Mtp_DbDestroy() {
    Msp_DetachComp(rtc::TerminalProfile::Name);
}

rtc::TerminalProfile* Mtp_DbLocate() {
    return Msp_DbLocate<rtc::TerminalProfile>();
}
