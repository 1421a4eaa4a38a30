// What a call does at the server's request.

#include "rtc/arc/ArcAccess.h"
#include "rtc/external/src/CallEx/CallEx.h"
#include "rtc/external/src/CallEx/CallKeys.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rse/call/RseEx.h"

using namespace CallEx;
using rtc::mnf::Medium;

namespace rtc::rse {
namespace {

using Offer = CallMedia::Offer;

std::string textOf(const StrStrMap& props, const char* key) {
    return findProperty(props, key).value_or("");
}

void logProperties(const char* step, const StrStrMap& props) {
    for (const auto& [key, value] : props)
        rseLog.info("%s %s %s.", step, key.c_str(), value.c_str());
}

Json userParameters(const StrStrMap& props) {
    Json parameters = Json::object();
    for (const auto& [key, value] : props) {
        if (key.startsWith(UserParameterPrefix))
            parameters.set(key.view(), value.str());
    }
    return parameters;
}

/// Of two whose calls cross, the one with the greater account id answers. The longer text is the greater.
bool isOursToAnswer(const std::string& peer) {
    const std::string own = Arc_AcGetAid().value_or("");
    return own.size() != peer.size() ? own.size() > peer.size() : own > peer;
}

MTC_CALL_ALERT alertOf(const std::string& type) {
    if (type == "Queued")
        return MTC_CALL_ALERT_QUEUED;
    return type == "InProgress" ? MTC_CALL_ALERT_IN_PROGRESS : MTC_CALL_ALERT_RING;
}

void refuseUpdate(const RseEx::Request& request) {
    CallClientExServer::onUpdated_end(request, false, {});
}

} // namespace

void RseEx::onRefer(const Props& props) {
    rseLog.info("OnRefer session<%u> %s.", _session.id, _peer.c_str());
    logProperties("OnRefer", props);
    _session.callerDisplay = textOf(props, CallerDisplayKey);
    _session.calleeDisplay = textOf(props, CalleeDisplayKey);
    _session.notify(MtcCallReferInNotification, {{MtcCallUserDataParmKey, userParameters(props)},
                                                 {MtcCallIsVideoKey, textOf(props, MediaTypeKey) == "video"}});
}

void RseEx::onInvited(const Props& props, RseEx* crossing) {
    rseLog.info("OnInvited session<%u> call<%lld> %s.", _session.id, _callId, _peer.c_str());
    _session.calleeDisplay = textOf(props, CalleeDisplayKey);
    _session.preferredUri = textOf(props, PreferredUriKey);
    const std::string offer = textOf(props, SdpKey);
    if (_media->negotiate(offer) == Offer::Refused) {
        rseLog.error("ExOnInvited process.");
        return release(MTC_CALL_ERROR);
    }
    _session.state = CallState::Incoming;
    if (!crossing)
        return notifyIncoming(props);
    if (isOursToAnswer(_peer)) {
        rseLog.info("OnInvited session<%u> auto answer.", _session.id);
        crossing->takeOver(*this, offer);
    } else {
        rseLog.info("OnInvited session<%u> wait terminated.", _session.id);
    }
    // The app has never heard of this record, so it is not to hear of its end either.
    _session.state = CallState::Terminating;
    freeLater();
}

void RseEx::notifyIncoming(const Props& props) const {
    logProperties("OnInvited", props);
    Json::Object values;
    if (const auto userData = findProperty(props, UserDataKey))
        values.emplace_back(MtcUserDataKey, *userData);
    if (const auto clientInfo = findProperty(props, ClientInfoKey))
        values.emplace_back(MtcCallServerUserDataKey, *clientInfo);
    if (const Json parameters = userParameters(props); !parameters.members().empty())
        values.emplace_back(MtcCallUserDataParmKey, parameters);
    _session.notify(MtcCallIncomingNotification, std::move(values));
}

void RseEx::onWaitAccepted(const std::string& alertType) {
    if (_session.state >= CallState::Incoming)
        return rseLog.error("OnWaitAccepted session<%u> invalid state %d.", _session.id, int(_session.state));
    rseLog.info("OnWaitAccepted session<%u>.", _session.id);
    _session.state = CallState::Alerting;
    _session.notifyAlert(alertOf(alertType));
}

void RseEx::onAccepted(const Props& props) {
    if (_session.state >= CallState::Connecting)
        return rseLog.error("OnAccepted session<%u> invalid state %d.", _session.id, int(_session.state));
    rseLog.info("OnAccepted session<%u>.", _session.id);
    if (!connectMedia(props))
        return;
    if (_media->negotiate(textOf(props, SdpKey)) == Offer::Refused || !_media->apply())
        return fail(MTC_CALL_NEGOTIATION_FAILED, MTC_CALL_NEGOTIATION_FAILED);
    _media->start();
    _alertTimer.stop();
    _session.state = CallState::Connecting;
    _session.notify(MtcCallConnectingNotification);
}

void RseEx::onInformed(const std::string& info) {
    rseLog.info("OnInformed session<%u>.", _session.id);
    _session.notify(MtcCallInfoReceivedNotification, {{MtcCallBodyKey, info}});
}

void RseEx::onUpdate(const Request& request, const Props& props) {
    if (_session.state >= CallState::Terminating)
        return rseLog.error("OnUpdated session<%u> invalid state %d.", _session.id, int(_session.state));
    rseLog.info("OnUpdated session<%u>.", _session.id);
    if (!connectMedia(props))
        return;
    switch (_media->negotiate(textOf(props, SdpKey))) {
    case Offer::Refused:
        return refuseUpdate(request);
    case Offer::AgreedWithNewStream:
        return holdUpdate(request);
    case Offer::Agreed:
        return answerUpdate(request);
    }
}

void RseEx::holdUpdate(const Request& request) {
    if (_media->uses(Medium::Video) && !_session.has(CallService::Video)) {
        _session.notify(MtcCallAddVideoRequestNotification);
    } else if (_media->uses(Medium::Audio) && !_session.has(CallService::Audio)) {
        _session.notify(MtcCallAddAudioRequestNotification);
    } else {
        rseLog.warn("OnUpdated unknown service.");
        _media->rejectOffer();
        return refuseUpdate(request);
    }
    _heldUpdate = request;
}

void RseEx::answerUpdate(const Request& request) {
    bool hasChanged = _session.setService(CallService::Hold, false, nullptr, MtcCallUnholdOkNotification);
    hasChanged |= _session.setService(CallService::Held, false, nullptr, MtcCallUnheldNotification);
    hasChanged |= _session.setService(CallService::Audio, _media->uses(Medium::Audio), MtcCallAddAudioOkNotification,
                                      MtcCallRmvAudioOkNotification);
    hasChanged |= _session.setService(CallService::Video, _media->uses(Medium::Video), MtcCallAddVideoOkNotification,
                                      MtcCallRmvVideoOkNotification);
    if (!hasChanged)
        rseLog.warn("OnUpdated unknown service.");

    const auto answer = _media->takeAnswer();
    if (!answer) {
        rseLog.error("OnUpdated fill parameters.");
        return refuseUpdate(request);
    }
    CallClientExServer::onUpdated_end(request, true, {{SdpKey, *answer}});
    if (!_media->uses(Medium::Video))
        _media->closeStream(Medium::Video);
    if (!_media->apply())
        rseLog.warn("OnUpdated apply failed.");
    // A new codec or address has stopped its stream.
    if (_session.state >= CallState::Connecting)
        _media->start();
}

void RseEx::onReleased(const ReleaseReason& reason) {
    rseLog.info("OnReleased session<%u> %d.", _session.id, reason.status);
    // A call whose own release is on its way has told the app already.
    if (_session.state < CallState::Terminating) {
        _media->finish();
        _session.notifyEnd(reason.status, reason.description);
    }
    _session.state = CallState::Terminated;
    _isReleased = true;
    freeLater();
}

} // namespace rtc::rse
