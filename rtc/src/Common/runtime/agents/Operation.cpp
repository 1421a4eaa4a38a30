#include "Common/Operation.h"

#include "Common/Log.h"

#include <algorithm>

namespace Common {
namespace {

constexpr int MaxResends = 2;

Exception versionError() {
    return Exception("agent-error:vers error", String());
}

} // namespace

bool PlainWire::servesRecord(VerList* served) {
    if (!served)
        return true;
    const short entry = served->read(1);
    if (entry > 0)
        served->skip();
    return entry >= 0;
}

/// An asynchronous call: the completion of each request that is sent for it.
class Operation::Pending final : public AgentAsync {
public:
    Pending(const Operation& operation, const Handle<ObjectAgent>& agent, const Handle<AgentAsync>& async,
            RequestWriter write, const Handle<CallParams>& params, const Handle<Shared>& userData)
        : _operation(operation), _agent(agent), _async(async), _write(std::move(write)), _params(params),
          _userData(userData) {}

    void send() {
        try {
            _agent->callAsync(this, _operation._command, _operation.makeRequest(_agent, _write), _params, {});
        } catch (const Exception& failure) {
            callAsyncException(_async, failure, _userData);
        }
    }

    void cmdResult(int result, const Handle<IputStream>& reply, const Handle<Shared>&) override {
        if (outcomeOf(result) != OutcomeOtherVersion) {
            if (_async)
                _async->cmdResult(result, reply, _userData);
        } else if (_resends++ < MaxResends) {
            send();
        } else {
            callAsyncException(_async, versionError(), _userData);
        }
    }

private:
    const Operation& _operation;
    const Handle<ObjectAgent> _agent;
    const Handle<AgentAsync> _async;
    const RequestWriter _write;
    const Handle<CallParams> _params;
    const Handle<Shared> _userData;
    int _resends = 0;
};

Operation::Operation(String command, short HighestVersion, short RecordVersions, bool Rethrows)
    : _command(std::move(command)), _highestVersion(HighestVersion), _recordVersions(RecordVersions),
      _rethrows(Rethrows) {}

Handle<OputStream> Operation::makeRequest(const Handle<ObjectAgent>& agent, const RequestWriter& write) const {
    const Handle<VerList> served = agent->getVerList(_command);
    const short version = served ? std::min(served->read(1), _highestVersion) : _highestVersion;
    if (version < 0)
        throw versionError();

    Handle<OputStream> request = OputStream::create(0);
    request->write(short(1 + _recordVersions));
    request->write(version);
    for (int i = 0; i < _recordVersions; ++i)
        request->write(short(0));
    write(*request, version, served.get());
    return request;
}

bool Operation::readReply(int result, const Handle<IputStream>& reply, const ReplyReader& read) const {
    if (!knows(result))
        throw versionError();
    bool answer = false;
    reply->read(answer);
    read(*reply, short(result));
    readReason(reply);
    return answer;
}

bool Operation::call(const Handle<ObjectAgent>& agent, const RequestWriter& write, const ReplyReader& read,
                     const Handle<CallParams>& params) const {
    try {
        for (int resends = 0; resends <= MaxResends; ++resends) {
            Handle<IputStream> reply;
            const int result = agent->callSync(_command, makeRequest(agent, write), reply, params);
            if (outcomeOf(result) == OutcomeDone)
                return readReply(result, reply, read);
            if (outcomeOf(result) != OutcomeOtherVersion)
                assertPrint("(__rslt>>16) == 1", __FILE__, __LINE__);
        }
        throw versionError();
    } catch (const Exception& failure) {
        setExceptionReason(failure);
        return false;
    }
}

void Operation::begin(const Handle<ObjectAgent>& agent, const Handle<AgentAsync>& async, RequestWriter write,
                      const Handle<CallParams>& params, const Handle<Shared>& userData) const {
    makeHandle<Pending>(*this, agent, async, std::move(write), params, userData)->send();
}

bool Operation::end(int result, const Handle<IputStream>& reply, const ReplyReader& read) const {
    try {
        if (outcomeOf(checkResult(result, reply)) != OutcomeDone)
            assertPrint("(__rslt>>16) == 0", __FILE__, __LINE__);
        return readReply(result, reply, read);
    } catch (const Exception& failure) {
        setExceptionReason(failure);
        if (_rethrows)
            throw;
        return false;
    }
}

bool Operation::accept(const Handle<ServerCall>& call, short& version) const {
    version = call->getVerList()->read(0);
    if (knows(version))
        return true;
    const Handle<OputStream> served = OputStream::create(0);
    served->write(short(1));
    served->write(_highestVersion);
    call->cmdResult(resultCode(OutcomeOtherVersion), served);
    return false;
}

void Operation::answer(const Handle<ServerCall>& call, bool result, const ReplyWriter& write) const {
    const Handle<VerList> asked = call->getVerList();
    const short version = asked ? asked->read(0) : short(0);
    const Handle<OputStream> reply = OputStream::create(0);
    if (knows(version)) {
        reply->write(result);
        write(*reply, version);
    }
    call->cmdResult(version, reply);
}

} // namespace Common
