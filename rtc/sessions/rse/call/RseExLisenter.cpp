#include "rtc/sessions/rse/call/RseExLisenter.h"

#include "rtc/external/src/CallEx/CallEx.h"
#include "rtc/external/src/CallEx/CallKeys.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rse/call/Calls.h"
#include "rtc/sessions/rse/call/RseEx.h"
#include "rtc/src/toolbox/Text.h"

using namespace std::chrono_literals;
using namespace CallEx;
using rtc::rseLog, rtc::rse::Calls, rtc::rse::findProperty, rtc::rse::ReleaseReason, rtc::rse::RseEx;

namespace Lumarc {
namespace {

using Request = RseEx::Request;

/// A release may overtake the invitation or the accept that it ends.
constexpr auto ReleaseDelay = 500ms;

/// Null when the request is for none of our calls.
RseEx* callOf(Calls& calls, const char* step, const Request& request, long long callId) {
    String text;
    request->getParams()->getParam(CookieKey, text);
    const MTC_CALL_ID cookie = rtc::parseNumber<MTC_CALL_ID>(text.view()).value_or(0);
    RseEx* call = calls.find(cookie, callId);
    if (call)
        rseLog.info("%s %u %lld.", step, cookie, callId);
    else
        rseLog.error("%s invalid session<%u>.", step, cookie);
    return call;
}

class RseExLisenter final : public CallClientExServerInterface {
public:
    explicit RseExLisenter(std::weak_ptr<Calls> calls) : _calls(std::move(calls)) {}

private:
    bool onRefer(const Request&, const long long& callId, const String& peer, const StrStrMap& props) override {
        return handOver("refer", callId, [=](Calls& calls) { calls.onRefer(callId, peer.str(), props); });
    }

    bool onInvited(const Request&, const long long& callId, const String& peer, const StrStrMap& props) override {
        return handOver("invited", callId, [=](Calls& calls) { calls.onInvited(callId, peer.str(), props); });
    }

    void onReleased_begin(const Request& request, const long long& callId, const StrStrMap& props) override {
        const auto release = [=](Calls& calls) {
            RseEx* call = callOf(calls, "ExOnReleased", request, callId);
            onReleased_end(request, call != nullptr);
            if (call)
                call->onReleased(ReleaseReason::of(props));
        };
        const auto wait = [=](Calls& calls) { calls.defer(ReleaseDelay, std::bind(release, std::ref(calls))); };
        if (!handOver("released", callId, wait))
            onReleased_end(request, false);
    }

    bool onReplaced(const Request&, const long long&, const String&, const long long&, const String&,
                    const StrStrMap&) override {
        return false;
    }

    void onWaitingAcception_begin(const Request& request, const long long& callId, const StrStrMap& props) override {
        const auto alert = [=](Calls& calls) {
            RseEx* call = callOf(calls, "ExOnWaitAccepted", request, callId);
            onWaitingAcception_end(request, call != nullptr);
            if (call)
                call->onWaitAccepted(findProperty(props, AlertTypeKey).value_or("Ring"));
        };
        if (!handOver("wait accepted", callId, alert))
            onWaitingAcception_end(request, false);
    }

    void onAccepted_begin(const Request& request, const long long& callId, const StrStrMap& props) override {
        const auto accept = [=](Calls& calls) {
            RseEx* call = callOf(calls, "ExOnAccepted", request, callId);
            onAccepted_end(request, call != nullptr, {});
            if (call)
                call->onAccepted(props);
        };
        if (!handOver("accepted", callId, accept))
            onAccepted_end(request, false, {});
    }

    void onInformed_begin(const Request& request, const long long& callId, const StrStrMap& props) override {
        if (props.contains(KeepAliveKey))
            rseLog.info("informed keep alive.");
        const std::string info = findProperty(props, InfoKey).value_or("");
        const auto inform = [=](Calls& calls) {
            RseEx* call = callOf(calls, "ExOnInformed", request, callId);
            onInformed_end(request, call != nullptr);
            if (call)
                call->onInformed(info);
        };
        if (info.empty())
            rseLog.info("informed no info content.");
        if (info.empty() || !handOver("informed", callId, inform))
            onInformed_end(request, true);
    }

    void onUpdated_begin(const Request& request, const long long& callId, const StrStrMap& props) override {
        const auto update = [=](Calls& calls) {
            if (RseEx* call = callOf(calls, "ExOnUpdate", request, callId))
                call->onUpdate(request, props);
            else
                onUpdated_end(request, false, {});
        };
        if (!handOver("update", callId, update))
            onUpdated_end(request, false, {});
    }

    // We don't take updates in two steps. Unanswered, these two would stay in the cloud's queue for the whole login.
    bool onUpdatRequest(const Request&, const long long&, const StrStrMap&, const StrStrMap&) override { return false; }
    bool onUpdatResponse(const Request&, const long long&, const StrStrMap&, const StrStrMap&) override {
        return false;
    }

    bool handOver(const char* request, long long callId, std::function<void(Calls&)> work) const {
        const auto run = [weak = _calls, work = std::move(work)] {
            if (const auto calls = weak.lock())
                work(*calls);
        };
        if (_calls.expired() || Zos_ModPerform(ZOS_TASK_MAIN, run) != ZOS_OK) {
            rseLog.error("notify %s.", request);
            return false;
        }
        rseLog.info("notify %s callid<%lld>.", request, callId);
        return true;
    }

    const std::weak_ptr<Calls> _calls;
};

} // namespace

Common::Handle<Common::ObjectServer> makeRseExLisenter(std::weak_ptr<Calls> calls) {
    return Common::makeHandle<RseExLisenter>(std::move(calls));
}

} // namespace Lumarc
