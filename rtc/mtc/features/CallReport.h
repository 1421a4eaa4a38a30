#pragma once

#include "rtc/sessions/names/MtcCallNames.h"

#include <string>

namespace rtc::mtc {

/// Who has called whom, and when. Times are in seconds, the first two since 1970.
struct CallRecord {
    std::string callId{};
    std::string caller{};
    std::string callee{};
    bool isOrigin = false;
    bool hasVideo = false;
    int64_t beginTime = 0;
    /// 0 until the call is answered.
    int64_t talkStart = 0;
    int64_t duration = 0;
};

/// The XML document for the statistics server, with the media reports of that call, which has just ended.
std::string callReport(MTC_CALL_ID id, const CallRecord& record);

} // namespace rtc::mtc
