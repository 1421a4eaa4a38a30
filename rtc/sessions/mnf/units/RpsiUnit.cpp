#include "rtc/sessions/mnf/units/RpsiUnit.h"

#include "rtc/mvd/Mvd.h"
#include "rtc/sessions/msf/MsfLog.h"

#include <algorithm>

namespace rtc::mnf {

void RpsiUnit::read(const sdp::Media& offer) {
    _on.remote = std::ranges::any_of(sdp::feedbackOf(offer), [](const sdp::Feedback& feedback) {
        return feedback.format == "*" && feedback.type == "ack" && feedback.parameter == "rpsi";
    });
}

void RpsiUnit::fill(sdp::Media& media, Phase phase) const {
    sdp::useFeedbackProfile(media);
    if (_on.in(phase))
        media.attributes.push_back({"rtcp-fb", "* ack rpsi"});
    mnfLog.info("RpsiFillSdp default %s.", _on.in(phase) ? "enable" : "disable");
}

bool RpsiUnit::apply(uint32_t streamId, Phase phase) {
    const auto formats = _codecs.formats(phase);
    const bool sendsH264 = !formats.empty() && formats.front().encoding == sdp::Encoding::H264;
    return Mvd_TptEnableRpsi(streamId, _on.in(phase) && !sendsH264) == ZOS_OK;
}

} // namespace rtc::mnf
