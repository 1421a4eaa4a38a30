// From text to binary: the peer's request becomes a call, and that call's result the reply.
#include "Common/Codec.h"
#include "rtc/src/Common/runtime/agents/AgentManagerI.h"
#include "rtc/src/Common/runtime/text/TextDispatcherI.h"
#include "rtc/src/Common/transport/FailureFrom.h"

namespace Common {
namespace {

constexpr int MaxResends = 2;

} // namespace

/// One request of the peer's, and the completion of each call that is made for it.
class TextDispatcherI::Inbound final : public AgentAsync {
public:
    Inbound(const Handle<TextDispatcherI>& dispatcher, const Handle<TextSender>& sender,
            const Handle<TextChecker>& checker, long long tid, const Handle<IputStream>& request,
            const Handle<Shared>& userData)
        : _dispatcher(dispatcher), _sender(sender), _checker(checker), _tid(tid), _request(request),
          _userData(userData) {}

    void start(const StrStrMap& transportParams) {
        attempt([&] {
            admit(transportParams);
            call();
        });
    }

private:
    void cmdResult(int result, const Handle<IputStream>& reply, const Handle<Shared>&) override {
        attempt([&] {
            if (outcomeOf(result) != OutcomeOtherVersion)
                finish(replyText(checkResult(result, reply), reply), &Counters::success);
            else if (_resends++ < MaxResends)
                call();
            else
                throw Exception("proxy-error:vers error");
        });
    }

    void admit(const StrStrMap& transportParams) {
        String objectId;
        if (!_request->read("cmd", _command))
            throw Exception("proxy-error:need cmd");
        if (!_request->read("oid", objectId))
            throw Exception("proxy-error:need oid");
        _route = _dispatcher->route(_command, "proxy-error:proxy not found");
        _agent = _dispatcher->agents().createAgent(objectId, nullptr);
        if (!_agent)
            throw Exception("proxy-error:invalid oid");

        StrStrMap params;
        textRead(*_request, "params", params);
        for (const auto& [key, value] : transportParams)
            params[key] = value;
        if (_checker && !_checker->checkPermission(objectId, params, String()))
            throw Exception("proxy-error:permission denied");
        _params = CallParams::create(std::move(params));
    }

    void call() {
        const Handle<OputStream> values = OputStream::create();
        if (!_route.proxy->requestFromText(_route.method, _agent->getVerList(_command), _request, values))
            throw Exception(InvalidCommand);
        _agent->callAsync(this, _command, values, _params, nullptr);
    }

    String replyText(int result, const Handle<IputStream>& reply) const {
        const Handle<OputStream> text = newText();
        // The proxy's reading of the reply sets the reason; what the thread has before that is another call's.
        setLastReason(String());
        if (!_route.proxy->replyToText(_route.method, result, reply, text))
            throw Exception(InvalidCommand);
        if (const String reason = getLastReason(); !reason.empty())
            text->write("reason", reason);
        return text->getText();
    }

    template <class Step>
    void attempt(Step step) {
        const std::optional<Exception> failure = failureFrom(step);
        if (!failure)
            return;
        const Handle<OputStream> text = newText();
        text->write("exception", failure->reason());
        finish(text->getText(), &Counters::failed);
        log(LogWarning, "Common", "Proxy server call failed:" + _command + ":" + failure->reason());
    }

    Handle<OputStream> newText() const {
        Handle<OputStream> text = OputStream::create(_dispatcher->_form);
        text->write("tid", _tid);
        return text;
    }

    void finish(const String& text, long long Counters::*outcome) {
        {
            std::lock_guard lock(_dispatcher->_mutex);
            ++(_dispatcher->_in.*outcome);
            --_dispatcher->_inWaiting;
        }
        guarded("TextSender::sendReply", [&] { _sender->sendReply(_tid, text, _userData); });
    }

    const Handle<TextDispatcherI> _dispatcher;
    const Handle<TextSender> _sender;
    const Handle<TextChecker> _checker;
    const long long _tid;
    const Handle<IputStream> _request;
    const Handle<Shared> _userData;

    String _command;
    Route _route;
    Handle<ObjectAgent> _agent;
    Handle<CallParams> _params;
    int _resends = 0;
};

void TextDispatcherI::onRecvRequest(long long tid, const Handle<IputStream>& request, const StrStrMap& transportParams,
                                    const Handle<Shared>& userData) {
    std::unique_lock lock(_mutex);
    if (!_sender)
        return;
    _in.rate.add(1);
    ++_inWaiting;
    // The checker is taken here, or a request that meets the closing might find none and pass.
    const auto inbound = makeHandle<Inbound>(this, _sender, _checker, tid, request, userData);
    lock.unlock();
    inbound->start(transportParams);
}

} // namespace Common
