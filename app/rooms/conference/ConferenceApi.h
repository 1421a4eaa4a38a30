#pragma once

#include "app/shell/platform/Replaceable.h"
#include "rtc/media/devices/video/MdlVideo.h"
#include "rtc/sessions/names/MtcConfNames.h"
#include "rtc/sessions/names/MtcLoginNames.h"

namespace mirovo {

/// What rooms call of the real-time stack's client API; each method is the `Mtc_` function of that name, and answers
/// through rtc::NotificationCenter, with the request's cookie. Without a stack every request is refused.
class ConferenceApi : public Replaceable<ConferenceApi> {
public:
    struct DeviceParameters {
        MdlVideoFormat capture{640, 480, 30};
        bool osAec = true;
        bool osAgc = true;
    };

    static constexpr int Refused = 1;

    virtual int confCreate(uintptr_t /*cookie*/, const std::string& /*title*/, const std::string& /*parameters*/) {
        return Refused;
    }
    virtual int confQuery(uintptr_t /*cookie*/, int64_t /*number*/) { return Refused; }
    virtual MTC_CONF_ID confJoin(const std::string& /*uri*/, const std::string& /*password*/) { return MTC_CONF_NONE; }
    virtual int confLeave(MTC_CONF_ID) { return Refused; }
    virtual int confSetCapture(MTC_CONF_ID, const std::string& /*camera*/) { return Refused; }
    virtual int confStartMedia(MTC_CONF_ID, uint32_t /*media*/) { return Refused; }
    virtual int confStopMedia(MTC_CONF_ID, uint32_t /*media*/) { return Refused; }
    virtual int confStartCdn(MTC_CONF_ID) { return Refused; }
    virtual int confCommand(MTC_CONF_ID, std::string_view /*name*/, const std::string& /*parameters*/) {
        return Refused;
    }
    virtual std::string confGetProp(MTC_CONF_ID, std::string_view /*name*/) { return {}; }

    virtual MtcLoginState getLoginState() { return MtcLoginState::Idle; }

    /// From the media-device store.
    virtual DeviceParameters deviceParameters() { return {}; }
    virtual void cliSetLogLevel(uint32_t /*level*/) {}
};

} // namespace mirovo
