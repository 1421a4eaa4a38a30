#include "rtc/mtc/MtcCall.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rse/RseCallApi.h"

std::string Mtc_CallGetPeerName(MTC_CALL_ID id) {
    if (Rse_ExExists(id))
        return Rse_ExGetPeerName(id).value_or("");
    rtc::mtcLog.error("CallGetPeerName invalid sess<%u>.", id);
    return {};
}

std::string Mtc_CallGetCallId(MTC_CALL_ID id) {
    return Rse_SessGetCallId(id).value_or("");
}

bool Mtc_CallHasVideo(MTC_CALL_ID id) {
    return Rse_SessHasVideo(id);
}
