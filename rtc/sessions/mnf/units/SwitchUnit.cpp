#include "rtc/sessions/mnf/units/SwitchUnit.h"

#include "rtc/sessions/msf/MsfLog.h"

namespace rtc::mnf {
namespace {

const char* wordFor(bool on) {
    return on ? "enable" : "disable";
}

} // namespace

SwitchUnit::SwitchUnit(const char* name, const Feature& feature, bool wanted, Enable enable)
    : _name(name), _feature(feature), _enable(enable), _on{.local = wanted} {
    mnfLog.info("%sCreate <%s> %s.", _feature.logPrefix, name, wordFor(wanted));
}

void SwitchUnit::read(const sdp::Media& offer) {
    _on.remote = _feature.flag && offer.has(_feature.flag);
    for (const sdp::Feedback& feedback : sdp::feedbackOf(offer)) {
        _on.remote |= _feature.feedbackType && feedback.type == _feature.feedbackType &&
                      (!_feature.feedbackParameter || feedback.parameter == _feature.feedbackParameter);
    }
    mnfLog.info("%sReadSdp %s.", _feature.logPrefix, wordFor(_on.remote));
}

void SwitchUnit::fill(sdp::Media& media, Phase phase) const {
    mnfLog.info("%sFillSdp %s.", _feature.logPrefix, wordFor(_on.in(phase)));
    if (!_on.in(phase))
        return;
    if (_feature.flag) {
        media.attributes.push_back({_feature.flag});
        return;
    }
    std::string value = std::string("* ") + _feature.feedbackType;
    if (_feature.feedbackParameter)
        value.append(" ").append(_feature.feedbackParameter);
    media.attributes.push_back({"rtcp-fb", value});
    sdp::useFeedbackProfile(media);
}

} // namespace rtc::mnf
