#include "rtc/external/src/Client/core/RelayedRequests.h"

#include "rtc/external/src/Account/Account.h"

using Account::ClientSessionAgent;

namespace Client {
namespace {

constexpr int BatchSize = 100;
constexpr int GenerationChangeLimit = 3;
constexpr unsigned OlderNoticeDelay = 6000; // until then an older position is a notice that was overtaken
constexpr unsigned FetchWindow = 60'000;
constexpr unsigned ForegroundInterval = 500;
constexpr unsigned BackgroundInterval = 5000;
constexpr int BackgroundFetchLimit = 3;

int generationOf(long long position) {
    return int(position >> 32);
}

long long numberOf(long long position) {
    return int(position);
}

long long positionOf(int generation, long long number) {
    return static_cast<long long>(generation) << 32 | static_cast<unsigned>(number);
}

} // namespace

/// Takes the result of one request to the session that it came from. One that is lost is not sent again: the request
/// stays in the cloud's queue.
class RelayedRequests::Reply final : public Common::ResultReceiver, public Common::AgentAsync {
public:
    Reply(RelayedRequests& requests, int number)
        : _client(&requests._core), _requests(requests), _session(requests._session.agent()), _number(number) {}

    void onResult(const Handle<Common::ServerCall>&, int result, const Stream& reply) override {
        _session.sendReply_begin(this, _number, result, reply);
    }

    void cmdResult(int result, const Handle<IputStream>& reply, const Handle<Common::Shared>&) override {
        long long position = 0;
        if (!ClientSessionAgent::sendReply_end(result, reply, position))
            return;
        const ClientCore::Lock lock(*_client);
        // The position of a session that has ended meanwhile says nothing about the present one.
        if (_requests._session.agent() == _session.objectAgent())
            _requests.updatePosition(position);
    }

private:
    const Handle<ClientCore> _client;
    RelayedRequests& _requests;
    const ClientSessionAgent _session;
    const int _number;
};

RelayedRequests::RelayedRequests(ClientCore& core, const AccountSession& session,
                                 const Handle<Common::Adapter>& adapter, std::function<void()> onUnsteady)
    : _core(core), _session(session), _adapter(adapter), _onUnsteady(std::move(onUnsteady)) {}

void RelayedRequests::updatePosition(long long position) {
    if (generationOf(position) != _generation) {
        _generation = generationOf(position);
        _next = _end = 1;
        if (++_generationChanges == GenerationChangeLimit) {
            _generationChanges = 0;
            return _onUnsteady();
        }
    }
    if (numberOf(position) < _end && _lastNotice.elapsed() < OlderNoticeDelay)
        return;
    _end = numberOf(position) + 1;
    _next = std::min(_next, _end);
    _lastNotice.restart();
    _backgroundFetches = 0;
    hurry();
    _core.checkStatus();
}

void RelayedRequests::check() {
    if (_next == _end || !_session.agent() || _call.isOutstanding() || !isFetchDue())
        return;
    _call.start([agent = ClientSessionAgent(_session.agent()), from = positionOf(_generation, _next)](
                    auto& done) { agent.recvRequests_begin(done, from, BatchSize); },
                std::bind_front(&RelayedRequests::onReply, this));
    logDebug("recvRequest begin");
}

bool RelayedRequests::isFetchDue() {
    if (_lastNotice.elapsed() >= FetchWindow)
        return false;
    if (!_core.background)
        return _lastCall.restartAfter(ForegroundInterval);
    return _lastCall.restartAfter(BackgroundInterval) && _backgroundFetches++ < BackgroundFetchLimit;
}

void RelayedRequests::onReply(int result, const Handle<IputStream>& reply) {
    Account::RequestMap requests;
    long long position = 0;
    if (!ClientSessionAgent::recvRequests_end(result, reply, requests, position)) {
        logWarning("recvRequests failed:" + Common::getLastReason());
        if (_failures.applies())
            _failures.add();
        return;
    }
    logDebug("recvRequests successed:" + String(position));
    _failures.reset();
    _generation = generationOf(position);
    if (requests.empty())
        _next = numberOf(position) + 1;
    for (const auto& [number, request] : requests) {
        _next = std::max(_next, number + 1LL);
        run(number, request);
    }
    updatePosition(position);
}

void RelayedRequests::run(int number, const Account::Request& request) {
    _core.afterUnlock([adapter = _adapter, request, reply = Common::makeHandle<Reply>(*this, number)] {
        adapter->processRequest(request.command, request.params, Common::CallParams::create(request.callParams), reply);
    });
}

void RelayedRequests::askAgain() {
    if (_next == _end)
        --_next;
    _lastNotice = Stopwatch::ago(OlderNoticeDelay);
    _lastCall = Stopwatch::due();
}

void RelayedRequests::hurry() {
    _lastCall = Stopwatch::due();
    _failures.reset();
}

void RelayedRequests::cancel() {
    _call.cancel();
    _failures.reset();
}

void RelayedRequests::forget() {
    _generation = _generationChanges = 0;
    _next = _end = 0;
    _lastNotice.restart();
    hurry();
}

} // namespace Client
