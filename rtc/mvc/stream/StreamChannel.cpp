#include "rtc/mvc/stream/StreamChannel.h"

namespace rtc::mvc {

bool StreamChannel::defers(const char* operation) const {
    if (!isLive())
        mvcLog.info("%s when suspended.", operation);
    return !isLive();
}

bool StreamChannel::isMissing(const char* operation) const {
    if (!isLive())
        refuse("invalid channel id.", operation);
    return !isLive();
}

std::optional<qivmme::VoiceDataCounters> StreamChannel::counters() const {
    qivmme::VoiceDataCounters counted;
    if (!isLive() || engine.rtpRtcp().TotalDataCounters(number, counted) != 0)
        return std::nullopt;
    return counted;
}

void StreamChannel::showModeName(size_t row, MME_VALUE_TABLE names, uint32_t mode) {
    const char* name = Mme_CfgValueName(names, int(mode));
    text.set(row, name ? name : "");
}

} // namespace rtc::mvc
