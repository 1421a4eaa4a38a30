// From binary to text: a call becomes a request to the peer, and the peer's reply its answer.
#include "Common/Codec.h"
#include "rtc/src/Common/runtime/text/DispatcherManagerI.h"
#include "rtc/src/Common/runtime/text/TextDispatcherI.h"
#include "rtc/src/Common/transport/FailureFrom.h"

namespace Common {
namespace {

struct SortedParams {
    StrStrMap forPeer;
    StrStrMap forSender;
};

SortedParams sortParams(ServerCall& call) {
    StrStrMap all;
    call.getParams()->getParams(all);
    SortedParams sorted;
    for (const auto& [key, value] : all) {
        if (key != "id" && !key.startsWith("__"))
            (key.startsWith("Proxy.") ? sorted.forSender : sorted.forPeer).emplace(key, value);
    }
    return sorted;
}

void answer(const ProxyCallI& waiting, const Handle<IputStream>& text) {
    if (String reason; text->read("exception", reason))
        throw Exception(reason);
    if (String reason; text->read("reason", reason) && !reason.empty())
        waiting.call->setReason(reason);

    const Handle<OputStream> reply = OputStream::create();
    const int result = waiting.proxy->replyFromText(waiting.method, waiting.call, text, reply);
    if (result < 0)
        throw Exception("inner error");
    waiting.call->cmdResult(result, reply);
}

} // namespace

void TextDispatcherI::request(const Handle<ServerCall>& call, const String& command, const Stream&) {
    if (String objectId; call->getParams()->getParam("id", objectId))
        forward(call, command, objectId, -1);
    else
        call->throwException(Exception("proxy-error:no oid"));
}

void TextDispatcherI::forward(const Handle<ServerCall>& call, const String& command, const String& objectId,
                              int timeout) {
    const auto refusal = failureFrom([&] {
        const Route found = route(command, "proxy-error:no proxy");
        const ProxyCallI waiting{call, found.proxy, command, found.method, timeout};
        const long long tid = enter(waiting);
        if (const auto failure = failureFrom([&] { send(tid, waiting, objectId); }))
            failCall(tid, *failure);
    });
    if (refusal)
        call->throwException(*refusal);
}

long long TextDispatcherI::enter(const ProxyCallI& call) {
    std::lock_guard lock(_mutex);
    if (!_sender || _manager->isSuspended())
        throw Exception(Terminated);
    return _calls.add(call);
}

void TextDispatcherI::send(long long tid, const ProxyCallI& waiting, const String& objectId) {
    const SortedParams params = sortParams(*waiting.call);
    const Handle<OputStream> text = OputStream::create(_form);
    text->write("tid", tid);
    text->write("cmd", waiting.command);
    text->write("oid", objectId);
    textWrite(*text, "params", params.forPeer);

    const int converted =
        waiting.proxy->requestToText(waiting.method, waiting.call, waiting.call->getParamsStream(), text);
    if (converted == resultCode(OutcomeOtherVersion))
        return;
    if (converted != 0)
        throw Exception(InvalidCommand);
    if (const Handle<TextSender> sender = _sender)
        sender->sendRequest(tid, text->getText(), params.forSender);
}

void TextDispatcherI::onRecvReply(long long tid, const Handle<IputStream>& reply) {
    const std::optional<ProxyCallI> waiting = takeCall(tid, &Counters::success);
    if (!waiting)
        log(LogInfo, "Common", "TextDispatcherI::onRecvReply no call:" + String(tid));
    else if (const auto failure = failureFrom([&] { answer(*waiting, reply); }))
        waiting->call->throwException(*failure);
}

void TextDispatcherI::onRecvReplyFailed(long long tid, const String& reason) {
    if (!failCall(tid, Exception("proxy-error:" + reason)))
        log(LogInfo, "Common", "TextDispatcherI::onRecvReplyFailed no call:" + String(tid));
}

void TextDispatcherI::schd() {
    std::unique_lock lock(_mutex);
    const std::vector<long long> overdue = _calls.overdue(_requestTimeout);
    lock.unlock();
    for (const long long tid : overdue)
        failCall(tid, Exception("proxy-error:timeout"));
}

void TextDispatcherI::terminateCalls() {
    std::unique_lock lock(_mutex);
    const std::vector<long long> all = _calls.all();
    lock.unlock();
    for (const long long tid : all)
        failCall(tid, Exception(Terminated));
}

std::optional<ProxyCallI> TextDispatcherI::takeCall(long long tid, long long Counters::*outcome) {
    std::lock_guard lock(_mutex);
    std::optional<ProxyCallI> waiting = _calls.take(tid);
    if (waiting) {
        _out.rate.add(1);
        ++(_out.*outcome);
    }
    return waiting;
}

// False when it has ended already.
bool TextDispatcherI::failCall(long long tid, const Exception& failure) {
    const std::optional<ProxyCallI> waiting = takeCall(tid, &Counters::failed);
    if (!waiting)
        return false;
    waiting->call->throwException(failure);
    log(LogWarning, "Common", "Proxy agent call failed:" + waiting->command + ":" + failure.reason());
    return true;
}

} // namespace Common
