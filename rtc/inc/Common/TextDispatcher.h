#pragma once

#include "Common/ObjectAgent.h"
#include "Common/ObjectId.h"
#include "Common/ServerCall.h"

// A bridge to a peer that speaks calls as JSON or XML texts. Beside the values that a proxy writes, they have
//
//     a request   "tid", "cmd" ("method.Interface.Module"), "oid", and "params" if it likes
//     a reply     "tid", and "reason" when there is one
//     a failure   "tid" and "exception"
//
// In XML these are elements side by side, with none around them and no declaration.
// Proxies, sender and checker are called on any thread, with no lock held.
namespace Common {

/// Converts the values of one interface's calls. What it throws fails the call.
class TextProxy : public virtual Shared {
public:
    /// "Interface.Module".
    virtual String getName() = 0;

    /// 0 has the text sent. `resultCode(OutcomeOtherVersion)` says that the proxy has answered the call itself; any
    /// other value refuses it.
    virtual int requestToText(const String& method, const Handle<ServerCall>& call, const Handle<IputStream>& params,
                              const Handle<OputStream>& text) = 0;
    /// The call's result code; a negative one fails it.
    virtual int replyFromText(const String& method, const Handle<ServerCall>& call, const Handle<IputStream>& text,
                              const Handle<OputStream>& reply) = 0;

    /// Writes the version list and the values. `served` is empty until the server has asked for another version.
    virtual bool requestFromText(const String& method, const Handle<VerList>& served, const Handle<IputStream>& text,
                                 const Handle<OputStream>& params) = 0;
    /// The reason that it reads with `readReason` goes into the text too.
    virtual bool replyToText(const String& method, int result, const Handle<IputStream>& reply,
                             const Handle<OputStream>& text) = 0;
};

/// Carries texts to the peer.
class TextSender : public virtual Shared {
public:
    /// The call parameters that begin with "Proxy." are for the sender, and not in the text.
    virtual void sendRequest(long long tid, const String& text, const StrStrMap& proxyParams) = 0;
    virtual void sendReply(long long tid, const String& text, const Handle<Shared>& userData) = 0;
};

/// Decides on the peer's requests, which without one may call any object that the application can reach.
class TextChecker : public virtual Shared {
public:
    /// `permission` is always empty.
    virtual bool checkPermission(const String& objectId, const StrStrMap& params, const String& permission) = 0;
};

/// With the setting "<name>.ServerName" it has an adapter ("<name>.AdapterName", else its own name) whose requests all
/// go to the peer. Any thread may use it.
class TextDispatcher : public virtual Shared {
public:
    /// Fails the calls that wait for the peer, lets proxies, sender and checker go, and frees the name. From then on
    /// calls fail at once, and the peer's requests are dropped.
    virtual void close() = 0;
    /// False when there is one of that name.
    virtual bool addProxy(const Handle<TextProxy>& proxy) = 0;
    virtual bool setChecker(const Handle<TextChecker>& checker) = 0;

    /// An agent for an object of the peer's. Of its settings only the time-out and the parameters apply.
    virtual Handle<ObjectAgent> createAgent(const String& objectId) = 0;
    Handle<ObjectAgent> createAgent(const ObjectId& objectId) { return createAgent(encodeObjectId(objectId)); }

    /// For each text from the peer, before one of the two below. False when it is malformed or has no "tid".
    virtual bool decodeText(const String& text, long long& tid, bool& isRequest, Handle<IputStream>& stream) = 0;
    /// The sender gets exactly one reply for it, with `userData`. `transportParams` override the request's own.
    virtual void onRecvRequest(long long tid, const Handle<IputStream>& request, const StrStrMap& transportParams,
                               const Handle<Shared>& userData) = 0;
    virtual void onRecvReply(long long tid, const Handle<IputStream>& reply) = 0;
    /// The sender knows that no reply will come.
    virtual void onRecvReplyFailed(long long tid, const String& reason) = 0;
};

} // namespace Common
