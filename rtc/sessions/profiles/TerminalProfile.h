#pragma once

#include "rtc/sessions/profiles/CodecOrder.h"
#include "rtc/sessions/profiles/ProfileComponent.h"

namespace rtc {

/// "MTP": the user's call settings, and the order of the codecs in an offer. That order follows from the media
/// profile, which must be attached first; it is made anew after each load.
class TerminalProfile final : public ProfileComponent {
public:
    static constexpr char Name[] = "MTP";

    struct Forwarding {
        bool on = false;
        std::string uri{};
    };

    TerminalProfile() { validate(); }

    const char* name() const override { return Name; }
    uint32_t version() const override { return 14; }
    ProfileTable userFields() override;
    ProfileTable systemFields() override;
    void validate() override;

    CodecOrder audioCodecs;
    CodecOrder videoCodecs;

    bool useNameInFromHeader = false;
    uint32_t assertedIdentityPolicy = 3;
    Forwarding forwardAlways, forwardOnBusy, forwardOnNoAnswer;
    uint32_t noAnswerSeconds = 20;
    std::string digitMap;
    uint32_t autoDialSeconds = 5;
    bool poundDials = false;
    bool starBeginsAddress = false;

    uint32_t subscriptionSeconds = 600;
    uint32_t natMode = 6;
    uint32_t dtmfType = 2;
    bool watchesDtmf = true;
    uint32_t callerDelayMs = 200;
    uint32_t calleeDelayMs = 5000;
};

} // namespace rtc

int Mtp_DbInit();
void Mtp_DbDestroy();
/// Null while no client is open.
rtc::TerminalProfile* Mtp_DbLocate();
