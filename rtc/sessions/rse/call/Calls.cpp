#include "rtc/sessions/rse/call/Calls.h"

#include "rtc/arc/ArcAccess.h"
#include "rtc/sessions/msf/Msf.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rse/call/RseEx.h"
#include "rtc/sessions/rse/call/RseExLisenter.h"

namespace rtc::rse {
namespace {

constexpr char ServerName[] = "CallClientEx";

} // namespace

Calls::~Calls() {
    if (_client)
        _client->removeServer(ServerName);
    while (RseEx* call = _sessions.findCall(&RseEx::isOpenAtServer))
        call->releaseAndWait();
    rseLog.info("ExDestroy");
}

bool Calls::listen() {
    const Common::Handle<Client::Client> client = Arc_AcRetainClient();
    if (!client) {
        rseLog.error("ExInit no client.");
        return false;
    }
    if (!client->addServer(ServerName, Lumarc::makeRseExLisenter(weak_from_this()))) {
        rseLog.error("ExInit add server.");
        return false;
    }
    _client = client;
    _voiceEvents = Zos_ModSubEvnt(kMsfMvcEvntNotifcaiton, ZOS_TASK_MAIN,
                                  [this](const MvcEvnt& event) { passOn("ExOnMvcEvnt", "audio", event); });
    _videoEvents = Zos_ModSubEvnt(kMsfMvdEvntNotifcaiton, ZOS_TASK_MAIN,
                                  [this](const MvdEvnt& event) { passOn("ExOnMvdEvnt", "video", event); });
    rseLog.info("ExInit");
    return true;
}

// The streams of conferences raise the same events, so one that is no call's is nothing to report.
template <class Event>
void Calls::passOn(const char* step, const char* medium, const Event& event) {
    RseEx* call = _sessions.findCall([&](RseEx& candidate) { return candidate.media().owns(event); });
    if (!call)
        return rseLog.debug("no session for %s stream <%u>.", medium, event.streamId);
    rseLog.info("%s %u.", step, unsigned(event.id));
    call->media().onEvent(event);
}

RseEx* Calls::create(const char* step, long long callId, const std::string& peer) {
    rseLog.info("%s callid<%lld>.", step, callId);
    CallSession& session = _sessions.create(callId);
    auto media = CallMedia::open(session, _host);
    if (!media) {
        rseLog.error("%s create.", step);
        _sessions.remove(session.id);
        RseEx::releaseAtServer(callId, MTC_CALL_NOT_ANSWERABLE);
        return nullptr;
    }
    session.call = std::make_shared<RseEx>(session, _host, std::move(media), callId, peer);
    rseLog.info("ExCreate create %u.", session.id);
    return session.call.get();
}

void Calls::onInvited(long long callId, const std::string& peer, const Common::StrStrMap& props) {
    const auto ringsAtPeer = [&](const RseEx& own) {
        const CallState state = own.session().state;
        return (state == CallState::Outgoing || state == CallState::Alerting) && own.peer() == peer;
    };
    if (RseEx* call = create("ExOnInvited", callId, peer))
        call->onInvited(props, _sessions.findCall(ringsAtPeer));
}

void Calls::onRefer(long long callId, const std::string& peer, const Common::StrStrMap& props) {
    if (RseEx* call = create("ExOnRefer", callId, peer))
        call->onRefer(props);
}

RseEx* Calls::find(MTC_CALL_ID cookie, long long callId) {
    if (const CallSession* session = _sessions.find(cookie); session && session->call)
        return session->call.get();
    RseEx* call =
        _sessions.findCall([&](const RseEx& known) { return known.isOpenAtServer() && known.callId() == callId; });
    if (!call)
        rseLog.error("ExFromCallId no session %lld.", callId);
    return call;
}

void Calls::defer(std::chrono::milliseconds delay, std::function<void()> work) {
    _deferred.remove_if([](const OwnedTimer& timer) { return !timer.isRunning(); });
    _deferred.emplace_back().startOnce(ZOS_TASK_MAIN, delay, std::move(work));
}

} // namespace rtc::rse
