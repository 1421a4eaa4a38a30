#pragma once

#include "Common/Adapter.h"
#include "Common/Result.h"
#include "Common/ServerCall.h"
#include "rtc/src/Common/transport/Backlog.h"
#include "rtc/src/Common/transport/EventBase.h"
#include "rtc/src/Common/transport/Messages.h"

#include <atomic>

namespace Common {

class ConnectionI;
class EventManagerI;

/// A request on the serving side, and the job that has its server answer it.
class ServerCallI final : public ServerCall, public ExecuteBase {
public:
    ServerCallI(const Handle<EventManagerI>& events, const Handle<ConnectionI>& connection, Request request,
                Backlog::Share share);
    /// Calls made inside the process.
    ServerCallI(const Handle<EventManagerI>& events, const String& command, const Stream& params, StrStrMap callParams,
                const Handle<ResultReceiver>& receiver);
    /// `async` is told in a job of its own, and of a failure when the call is dropped without an answer.
    ServerCallI(const Handle<EventManagerI>& events, const String& command, const Stream& params, StrStrMap callParams,
                const Handle<AgentAsync>& async, const Handle<Shared>& userData);
    ~ServerCallI() override;

    const String& objectIdText() const { return _objectIdText; }
    std::string_view magic() const { return _magic.view(); }
    /// Whether it is `other`, sent again.
    bool repeats(const ServerCallI& other) const;
    /// True when this request has been served before, or is being served: it gets the same answer, now or then.
    bool answerAsBefore();
    /// Has a processor serve the call; it fails when the processors have stopped.
    void dispatchTo(const Handle<ObjectServer>& server, const Handle<Adapter>& adapter);
    void dispatchTo(const Handle<RequestReceiver>& receiver, const Handle<Adapter>& adapter);
    void throwException(Outcome outcome, const Exception& failure);
    /// Answers with a reply that is complete, reason and all.
    void cmdResult(int result, const Stream& reply);
    void repeatAnswer() override;

    Handle<IputStream> getParamsStream() override;
    void cmdResult(int result, const Handle<OputStream>& reply) override;
    void throwException(const Exception& failure) override { throwException(OutcomeException, failure); }
    void throwAdapterException(const Exception& failure) override { throwException(OutcomeNoAdapter, failure); }
    void throwLocateException(const Exception& failure) override { throwException(OutcomeRelocate, failure); }
    Handle<CallParams> getParams() override { return _callParams; }
    Handle<VerList> getVerList() override { return _verList; }
    Handle<Connection> getConnection() override;
    Handle<Adapter> getAdapter() override { return _adapter; }
    void setReason(const String& reason) override;

    void execute() override;

private:
    ServerCallI(const Handle<EventManagerI>& events, Request request);

    void queue();
    void serve();
    void deliver();
    void completeAsync(int result, const Stream& reply);
    void logFinished(unsigned period);
    String originPart();
    String accountPart();

    const Handle<EventManagerI> _events;
    const int _callId;
    const String _command;
    const Stream _params;
    const String _objectIdText;
    const String _magic;
    const Handle<CallParams> _callParams;
    const unsigned _startTicks;
    Handle<VerList> _verList;

    // Where the answer goes: one of the three.
    Handle<ConnectionI> _connection;
    Handle<ResultReceiver> _resultReceiver;
    Handle<AgentAsync> _async;
    Handle<Shared> _userData;
    Backlog::Share _share; ///< of `_connection`, and so declared behind it

    // Who serves it.
    Handle<Adapter> _adapter;
    Handle<ObjectServer> _server;
    Handle<RequestReceiver> _requestReceiver;

    std::atomic<bool> _answered = false;
    String _reason;
    int _result = 0;
    Stream _reply;
};

} // namespace Common
