#pragma once

#include "app/rooms/conference/ConferenceApi.h"
#include "rtc/mtc/Mtc.h"

namespace mirovo {

/// The rooms' calls, on the real-time stack.
class StackConferenceApi : public ConferenceApi {
public:
    int confCreate(uintptr_t cookie, const std::string& title, const std::string& parameters) override {
        return Mtc_ConfCreate(cookie, title, true, parameters);
    }
    int confQuery(uintptr_t cookie, int64_t number) override { return Mtc_ConfQuery(cookie, number); }
    MTC_CONF_ID confJoin(const std::string& uri, const std::string& password) override {
        return Mtc_ConfJoin(uri, 0, password);
    }
    int confLeave(MTC_CONF_ID id) override { return Mtc_ConfLeave(id); }
    int confSetCapture(MTC_CONF_ID id, const std::string& camera) override { return Mtc_ConfSetCapture(id, camera); }
    int confStartMedia(MTC_CONF_ID id, uint32_t media) override { return Mtc_ConfStartMedia(id, media); }
    int confStopMedia(MTC_CONF_ID id, uint32_t media) override { return Mtc_ConfStopMedia(id, media); }
    int confStartCdn(MTC_CONF_ID id) override { return Mtc_ConfStartCdn(id); }
    int confCommand(MTC_CONF_ID id, std::string_view name, const std::string& parameters) override {
        return Mtc_ConfCommand(id, name, parameters);
    }
    std::string confGetProp(MTC_CONF_ID id, std::string_view name) override {
        return Mtc_ConfGetProp(id, name).value_or("");
    }

    MtcLoginState getLoginState() override { return Mtc_GetLoginState(); }

    DeviceParameters deviceParameters() override {
        uint32_t width = 0, height = 0, frameRate = 0;
        Mtc_MdmGetCaptureParms(width, height, frameRate);
        return {{int(width), int(height), int(frameRate)}, Mtc_MdmGetOsAec(), Mtc_MdmGetOsAgc()};
    }
    void cliSetLogLevel(uint32_t level) override { Mtc_CliSetLogLevel(level); }

private:
    Disposable _installed = install(*this);
};

} // namespace mirovo
