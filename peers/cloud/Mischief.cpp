#include "peers/cloud/Mischief.h"

#include "Common/Connection.h"
#include "rtc/src/clock/Clock.h"

using namespace Common;
using std::chrono::nanoseconds;

namespace peers {

/// A call whose answer, whenever its server gives it, is handed to `deliver` as a function that sends it.
class Mischief::WatchedCall final : public ServerCall {
public:
    using Deliver = std::function<void(std::function<void()> send)>;

    WatchedCall(const Call& call, Deliver deliver) : _call(call), _deliver(std::move(deliver)) {}

    void cmdResult(int result, const Handle<OputStream>& reply) override {
        _deliver([call = _call, result, reply] { call->cmdResult(result, reply); });
    }
    void throwException(const Exception& failure) override { fail(&ServerCall::throwException, failure); }
    void throwAdapterException(const Exception& failure) override { fail(&ServerCall::throwAdapterException, failure); }
    void throwLocateException(const Exception& failure) override { fail(&ServerCall::throwLocateException, failure); }

    Handle<IputStream> getParamsStream() override { return _call->getParamsStream(); }
    Handle<CallParams> getParams() override { return _call->getParams(); }
    Handle<VerList> getVerList() override { return _call->getVerList(); }
    Handle<Connection> getConnection() override { return _call->getConnection(); }
    Handle<Adapter> getAdapter() override { return _call->getAdapter(); }
    void repeatAnswer() override { _call->repeatAnswer(); }
    void setReason(const String& reason) override { _call->setReason(reason); }

private:
    void fail(void (ServerCall::*how)(const Exception&), const Exception& failure) {
        _deliver([call = _call, how, failure] { (call.get()->*how)(failure); });
    }

    const Call _call;
    const Deliver _deliver;
};

void Mischief::pass(const Call& call, const String& command, const std::function<void(const Call&)>& serve) {
    const String operation = command.substr(0, command.find('.'));
    if (const std::optional<CloudFault> fault = takeFault(operation))
        commit(*fault, call, serve);
    else
        serve(call);
    const std::lock_guard lock(_mutex);
    ++_calls[operation];
}

std::optional<CloudFault> Mischief::takeFault(const String& operation) {
    const std::lock_guard lock(_mutex);
    const auto entry = _faults.find(operation);
    if (entry == _faults.end())
        return std::nullopt;
    return entry->second.onlyOnce ? _faults.extract(entry).mapped() : entry->second;
}

void Mischief::commit(const CloudFault& fault, const Call& call, const std::function<void(const Call&)>& serve) {
    switch (fault.kind) {
    case CloudFault::Replace:
        return fault.replacement(call);
    case CloudFault::Drop:
        return call->getConnection()->release();
    case CloudFault::Late:
        return serve(makeHandle<WatchedCall>(call, std::bind_front(&Mischief::keep, Handle(this), fault.lateness)));
    case CloudFault::Twice:
        return serve(makeHandle<WatchedCall>(call, [call](const std::function<void()>& send) {
            send();
            call->repeatAnswer();
        }));
    }
}

void Mischief::keep(nanoseconds span, std::function<void()> answer) {
    const nanoseconds now = rtc::monotonicTime();
    const std::lock_guard lock(_mutex);
    _keptAnswers.emplace(now + std::min(span, nanoseconds::max() - now), std::move(answer));
}

void Mischief::onSchd() {
    releaseUpTo(rtc::monotonicTime());
}

int Mischief::releaseUpTo(nanoseconds time) {
    std::vector<std::function<void()>> due;
    {
        const std::lock_guard lock(_mutex);
        while (!_keptAnswers.empty() && _keptAnswers.begin()->first <= time)
            due.push_back(std::move(_keptAnswers.extract(_keptAnswers.begin()).mapped()));
    }
    for (const auto& answer : due)
        answer();
    return int(due.size());
}

void Mischief::add(const String& operation, CloudFault fault) {
    const std::lock_guard lock(_mutex);
    _faults.insert_or_assign(operation, std::move(fault));
}

void Mischief::clear() {
    const std::lock_guard lock(_mutex);
    _faults.clear();
}

int Mischief::calls(const String& operation) const {
    const std::lock_guard lock(_mutex);
    const auto entry = _calls.find(operation);
    return entry == _calls.end() ? 0 : entry->second;
}

} // namespace peers
