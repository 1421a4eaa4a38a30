#include "rtc/sessions/rse/call/RseEx.h"

#include "rtc/arc/ArcAgents.h"
#include "rtc/external/src/CallEx/CallEx.h"
#include "rtc/external/src/CallEx/CallKeys.h"
#include "rtc/sessions/msf/MsfLog.h"

#include <future>

using namespace std::chrono_literals;
using CallEx::CallServerExAgent, Common::String, rtc::mnf::Medium;

namespace rtc::rse {
namespace {

constexpr auto AlertLimit = 120s;
constexpr auto KeepAlivePeriod = 30'000ms;
constexpr auto LongestReleaseWait = 1s;

/// Null without a login.
std::shared_ptr<const CallServerExAgent> callServer() {
    return Arc_AcGetAgent(ArcCallServer);
}

void sendRelease(long long callId, const RseEx::Props& props) {
    if (const auto server = callServer())
        server->release_begin(completion({}, server, {}), callId, props);
}

RseEx::Props withKeepAlive(RseEx::Props props) {
    props[CallEx::KeepAliveKey] = String(int(KeepAlivePeriod.count()));
    return props;
}

} // namespace

RseEx::RseEx(CallSession& session, const CallHost& host, std::unique_ptr<CallMedia> media, long long callId,
             std::string peer)
    : _session(session), _host(host), _media(std::move(media)), _callId(callId), _peer(std::move(peer)) {
    rseLog.info("RseEx allocate %p.", static_cast<void*>(this));
    if (!_alertTimer.startOnce(ZOS_TASK_MAIN, AlertLimit, [this] { onAlertLimit(); }))
        rseLog.error("ExCreate create timer.");
}

RseEx::~RseEx() {
    rseLog.info("RseEx free %p.", static_cast<void*>(this));
    if (isOpenAtServer())
        sendRelease(_callId, {});
    _session.state = CallState::Terminated;
}

void RseEx::freeLater() {
    performOnMain(weak_from_this(), [this] { _session.call.reset(); });
}

bool RseEx::noteResult(bool succeeded) const {
    if (!succeeded)
        _host.setLastReason(Common::getLastReason().str());
    return succeeded;
}

void RseEx::takeOver(RseEx& invitation, const std::string& offer) {
    const bool isOffered = invitation._media->uses(Medium::Video);
    const bool isWanted = _media->uses(Medium::Video);
    rseLog.info("OnInvited video peer:%d local:%d.", isOffered, isWanted);
    if (!isOffered || !isWanted)
        _media->closeStream(Medium::Video);
    if (isOpenAtServer()) {
        releaseAtServer(_callId, MTC_CALL_CROSSED);
        rseLog.info("OnInvited session<%u> call each release callid<%lld>.", _session.id, _callId);
    }
    // The invitation's record is about to be freed, and must not release what is ours now.
    _callId = std::exchange(invitation._callId, NoCallId);
    if (_media->negotiate(offer) != CallMedia::Offer::Refused && answer())
        return;
    releaseAtServer(_callId, MTC_CALL_NOT_ANSWERABLE);
    onReleased({MTC_CALL_ANSWER_FAILED});
}

bool RseEx::answer() {
    if (!isOpenAtServer()) {
        rseLog.error("Answer invalid id.");
        return false;
    }
    const auto description = _media->takeAnswer();
    const auto server = callServer();
    if (!description || !server) {
        rseLog.error("Answer fill parameters.");
        return false;
    }
    const auto onResult = [this](int result, const Reply& reply) {
        Props props;
        const bool accepted = noteResult(CallServerExAgent::accept_end(result, reply, props));
        onDidAccept(accepted, props);
    };
    server->accept_begin(completion(weak_from_this(), server, onResult), _callId,
                         withKeepAlive({{CallEx::SdpKey, *description}}));
    rseLog.info("Answer session<%u>.", _session.id);
    _session.state = CallState::Connecting;
    _alertTimer.stop();
    _session.notify(MtcCallAnsweringNotification);
    return true;
}

void RseEx::onDidAccept(bool accepted, const Props& props) {
    if (!accepted)
        return onDidFail(MTC_CALL_ERROR);
    rseLog.info("OnDidAccept session<%u>.", _session.id);
    if (_session.state >= CallState::Terminating || !connectMedia(props))
        return;
    if (!_media->apply()) {
        rseLog.error("OnDidAccept apply.");
        return fail(MTC_CALL_NEGOTIATION_FAILED, MTC_CALL_ANSWER_FAILED);
    }
    _media->start();
    _session.notify(MtcCallConnectingNotification);
}

bool RseEx::connectMedia(const Props& props) {
    const auto onFailed = [this] {
        if (_session.state < CallState::Terminating)
            fail(MTC_CALL_MEDIA_FAILED, MTC_CALL_MEDIA_FAILED);
    };
    if (!_media->connect(findProperty(props, CallEx::EndpointKey).value_or(""),
                         findProperty(props, CallEx::ContentKey).value_or(""), onFailed)) {
        fail(MTC_CALL_MEDIA_FAILED, MTC_CALL_MEDIA_FAILED);
        return false;
    }
    if (_keepAliveTimer.isRunning())
        return true;
    if (!_keepAliveTimer.startPeriodic(ZOS_TASK_MAIN, KeepAlivePeriod, [this] { keepAlive(); }))
        rseLog.error("OnAccepted start session timer.");
    return true;
}

void RseEx::keepAlive() {
    const auto onResult = [this](int result, const Reply& reply) {
        const bool informed = noteResult(CallServerExAgent::inform_end(result, reply));
        rseLog.info("ExOnDidInform session<%u> %s.", _session.id, informed ? "OK" : "failed");
    };
    if (const auto server = callServer())
        server->inform_begin(completion(weak_from_this(), server, onResult), _callId, withKeepAlive({}));
    rseLog.info("SessTmr %u", _session.id);
}

void RseEx::onAlertLimit() {
    if (_session.state >= CallState::Connecting)
        return;
    rseLog.info("AlertTmr %u.", _session.id);
    onDidFail(MTC_CALL_TIMEOUT);
}

void RseEx::onDidFail(MTC_CALL_STATUS reported) {
    if (_session.state >= CallState::Terminating)
        return rseLog.error("OnDidFail session<%u> during terminating.", _session.id);
    rseLog.error("OnDidFail session<%u>.", _session.id);
    fail(MTC_CALL_ERROR, reported);
}

void RseEx::fail(MTC_CALL_STATUS sent, MTC_CALL_STATUS reported) {
    _media->finish();
    _session.notifyEnd(reported);
    release(sent);
}

void RseEx::release(MTC_CALL_STATUS status) {
    rseLog.print(isOpenAtServer() ? ZOS_LOG_INFO : ZOS_LOG_WARN, "Release sess<%u> call<%lld> %d .", _session.id,
                 _callId, status);
    _session.state = std::max(_session.state, CallState::Terminating);
    const auto server = isOpenAtServer() ? callServer() : nullptr;
    if (!server)
        return freeLater();
    const auto onResult = [this](int result, const Reply& reply) {
        noteResult(CallServerExAgent::release_end(result, reply));
        rseLog.info("OnDidRelease session<%u>.", _session.id);
        _isReleased = true;
        freeLater();
    };
    server->release_begin(completion(weak_from_this(), server, onResult), _callId,
                          {{CallEx::ReasonKey, String(int(status))}});
}

void RseEx::releaseAtServer(long long callId, MTC_CALL_STATUS status) {
    sendRelease(callId, {{CallEx::ReasonKey, String(int(status))}});
}

void RseEx::releaseAndWait() {
    const auto server = isOpenAtServer() ? callServer() : nullptr;
    _isReleased = true;
    if (!server)
        return;
    const auto answered = std::make_shared<std::promise<void>>();
    const std::future<void> answer = answered->get_future();
    server->release_begin(Common::makeAsync([answered](int, const Reply&) { answered->set_value(); }), _callId, {});
    answer.wait_for(LongestReleaseWait);
}

} // namespace rtc::rse
