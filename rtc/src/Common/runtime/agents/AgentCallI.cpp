#include "rtc/src/Common/runtime/agents/AgentCallI.h"

#include "Common/Log.h"
#include "Common/Time.h"
#include "rtc/src/Common/runtime/agents/AgentManagerI.h"
#include "rtc/src/Common/runtime/agents/EndpointListI.h"
#include "rtc/src/Common/runtime/agents/ObjectAgentI.h"
#include "rtc/src/Common/transport/CallLog.h"
#include "rtc/src/Common/transport/ConnectionI.h"
#include "rtc/src/Common/transport/ConnectionManagerI.h"
#include "rtc/src/Common/transport/EventManagerI.h"

#include <algorithm>

namespace Common {
namespace {

constexpr unsigned ResolvePatience = 4000;

Exception failureOf(const Stream& reply) {
    try {
        return decodeFailure(IputStream::create(reply));
    } catch (const Exception&) {
        return Exception(String(), String());
    }
}

String verbosePart(const Stream& data) {
    return getLogVerboseAgentCall() ? dumpPart(data) : String();
}

} // namespace

AgentCallI::AgentCallI(const Handle<ObjectAgentI>& agent, const String& command, const Stream& params,
                       const Handle<CallParams>& ownParams, const Handle<AgentAsync>& receiver,
                       const Handle<Shared>& userData, Delivery delivery)
    : _agent(agent), _ownParams(ownParams), _receiver(receiver), _userData(userData), _delivery(delivery),
      _urgent(agent->isUrgent()) {
    this->command = command;
    this->params = params;
    callParams = agent->callParams(ownParams);
    objectIdText = agent->idText();
    startTicks = getCurTicks();
    timeout = agent->timeout();

    agent->manager().events().agentCallStarted();
    if (logsCall(LogDebug, command)) {
        log(LogDebug, "Common",
            "Agent call,cmd[" + command + "],oid:[" + objectIdText + "]" + accountPart(callParams) + thisPart(this) +
                verbosePart(params));
    }
}

AgentCallI::~AgentCallI() {
    EventManagerI& events = _agent->manager().events();
    if (!_finished) {
        log(LogError, "Common",
            "AgentCallI::~AgentCallI no result:" + command + ":" + String(_result) + ",period[" +
                String(int(period())) + "]" + thisPart(this));
        setOwnFailure("agent-error:no result:");
        // The last handle may have gone under anybody's lock.
        if (_receiver) {
            events.post([receiver = _receiver, result = _result, reply = _reply, userData = _userData] {
                tellResult(*receiver, result, reply, userData);
            });
        }
    }
    events.agentCallFinished(_result, period());
}

void AgentCallI::start() {
    const Handle<ObjectAgentI> router = _agent->router();
    const Handle<ObjectAgentI> route = _route = router ? router : _agent;

    if (stopsForCancel())
        return;
    if (route->boundConnection())
        return tryConnection(route->boundConnection());

    const Handle<EndpointList> list = _list = route->getEndpointList();
    _tries = 0;
    list->checkLocate();
    if (!list->place(this))
        failToPlace();
}

void AgentCallI::restart() {
    const Handle<EndpointList> list = _list;
    if (!list->connect(this))
        failToPlace();
}

bool AgentCallI::waitForHosts() {
    if (period() >= ResolvePatience)
        return false;
    waitRestart();
    return true;
}

void AgentCallI::failToPlace() {
    const std::optional<String> reason = _list->failure();
    if (!reason)
        return finish();
    const char* const prefix = "agent-error:";
    throwException(OutcomeException,
                   Exception(reason->view().starts_with(prefix) ? *reason : prefix + *reason, String()));
}

void AgentCallI::tryEndpoint(const Handle<EndpointItem>& item, const Handle<ConnectionI>& connection) {
    if (stopsForCancel())
        return;
    _tryedEndpoint = item;
    ++_tries;
    if (!item->adapter.empty() && _route == _agent && _agent->id().adapter.empty())
        callParams["id"] = objectIdText + "@" + item->adapter;
    tryConnection(connection);
}

void AgentCallI::tryConnection(const Handle<ConnectionI>& connection) {
    _tryedConnection = connection;
    _route->setConnection(connection);
    if (!connection->addCall(this, _urgent))
        throwException(OutcomeRefused, Exception("agent-error:connection closed:" + connection->toString()));
}

bool AgentCallI::hasTried(const Handle<EndpointItem>& item) const {
    return std::find(_failedEndpoints.begin(), _failedEndpoints.end(), item) != _failedEndpoints.end();
}

// A call that was made after the cancellation is left alone: it ends when its last handle goes.
bool AgentCallI::stopsForCancel() {
    const std::optional<unsigned> canceledAt = _agent->cancelTicks();
    if (canceledAt && int(startTicks - *canceledAt) < 0)
        throwException(OutcomeException, Exception("agent-error:canceled"));
    return canceledAt.has_value();
}

void AgentCallI::cmdResult(int result, const Stream& reply) {
    if (_finished)
        return;
    const int outcome = outcomeOf(result);
    // A lost connection doesn't hide what an earlier endpoint has said.
    if (outcome != OutcomeRefused || _result == NoResult) {
        _result = result;
        _reply = reply;
    }

    if (isFailure(result) && logsCall(LogWarning, command)) {
        const Exception failure = failureOf(reply);
        log(LogWarning, "Common",
            "Agent call exception,cmd:[" + command + "],reason:[" + failure.reason() + "],location:[" +
                failure.location() + "],oid:[" + objectIdText + "]" + accountPart(callParams) + thisPart(this));
        troubleLogged = true;
    }

    if (const Handle<EndpointList> list = _list) {
        if (outcome == OutcomeDone || outcome == OutcomeOtherVersion)
            list->onCallSuccess();
        else if (asksToTryElsewhere(result) && retry(list, outcome))
            return;
    }
    finish();
}

bool AgentCallI::retry(const Handle<EndpointList>& list, int outcome) {
    // An endpoint whose connection has worked and then broke deserves a new one. While the connection stands, the
    // refusal is the server's or the request can't be sent, and asking again would go round in circles.
    const bool broke = outcome == OutcomeRefused && _tryedConnection->hasReplied() && _tryedConnection->isReleased();
    if (!broke)
        _failedEndpoints.push_back(_tryedEndpoint);
    _tryedEndpoint = nullptr;
    _tryedConnection = nullptr;

    const bool expired = hasExpired();
    switch (outcome) {
    case OutcomeRefused:
        return list->onReplicaRefused(this, expired);
    case OutcomeNoAdapter:
        return list->onAdapterNotActivated(this, expired);
    default:
        return list->onRelocate(this, expired);
    }
}

void AgentCallI::finish() {
    if (_list && (_result == NoResult || outcomeOf(_result) == OutcomeRefused)) {
        const unsigned sinceReset = getCurTicks() - _agent->manager().connections()->resetTicks();
        if (std::min(period(), sinceReset) < _agent->networkErrorRetry())
            return waitRestart();
    }
    if (!isKeptByListener())
        conclude();
}

bool AgentCallI::isKeptByListener() {
    if (outcomeOf(_result) != OutcomeException || std::exchange(_wasOffered, true))
        return false;
    const Handle<AgentListener> listener = _agent->listener();
    bool isKept = false;
    if (listener)
        guarded("AgentListener::onFailure", [&] { isKept = listener->onFailure(_agent, this); });
    return isKept;
}

String AgentCallI::reason() const {
    return failureOf(_reply).reason();
}

void AgentCallI::repeat() {
    log(LogDebug, "Common", "AgentCallI::repeat:" + command + ":" + objectIdText + thisPart(this));
    // With a new "__magic" too: a server answers what it has answered before from memory.
    callParams = _agent->callParams(_ownParams);
    startTicks = getCurTicks();
    _result = NoResult;
    forgetAttempts();
    start();
}

void AgentCallI::waitRestart() {
    if (stopsForCancel())
        return;
    log(LogDebug, "Common", "AgentCallI::waitRestart:" + command + ":" + objectIdText + thisPart(this));
    forgetAttempts();
    if (!_agent->manager().addRestart(this))
        conclude();
}

void AgentCallI::forgetAttempts() {
    _list = nullptr;
    _tryedEndpoint = nullptr;
    _tryedConnection = nullptr;
    _failedEndpoints.clear();
    _tries = 0;
}

void AgentCallI::conclude() {
    if (_finished.exchange(true)) {
        log(LogWarning, "Common",
            "AgentCallI::finish too many result:" + command + ":" + objectIdText + ",period[" + String(int(period())) +
                "]" + thisPart(this));
        return;
    }
    if (_result == NoResult)
        setOwnFailure("agent-error:no connections:");

    const int level = troubleLogged || period() >= SlowCallMs ? LogWarning : LogDebug;
    if (logsCall(level, command)) {
        log(level, "Common",
            "Agent call finished,cmd[" + command + "],oid:[" + objectIdText + "],rslt[" + String(_result) + "]" +
                accountPart(callParams) + ",period[" + String(int(period())) + "]" + thisPart(this) +
                verbosePart(_reply));
    }

    if (_receiver && (_delivery == AtOnce || !_agent->manager().events().addExecute(this)))
        execute();
}

void AgentCallI::execute() {
    Handle<IputStream> reply;
    try {
        reply = IputStream::create(_reply);
        if (outcomeOf(_result) == OutcomeOtherVersion)
            _agent->setVerList(command, VerList::readEntries(*reply));
    } catch (const Exception& failure) {
        _result = resultCode(OutcomeException);
        reply = IputStream::create(encodeFailure(failure));
    }
    const Handle<AgentAsync> receiver = std::move(_receiver);
    const Handle<Shared> userData = std::move(_userData);
    guarded("AgentAsync::cmdResult", [&] { receiver->cmdResult(_result, reply, userData); });
}

void AgentCallI::setOwnFailure(const char* what) {
    _result = resultCode(OutcomeException);
    _reply = encodeFailure(Exception(what + objectIdText + ":" + command, String()));
}

AgentManagerI& AgentCallI::manager() const {
    return _agent->manager();
}

unsigned AgentCallI::period() const {
    return getCurTicks() - startTicks;
}

} // namespace Common
