#pragma once

#include "Common/Codec.h"
#include "Common/ObjectAgent.h"
#include "Common/ServerCall.h"

#include <functional>

// What all typed operations have in common: the version handshake, resending, and how failures reach the caller.
// Interfaces are declared with Common/Interface.h.
namespace Common {

/// How an operation's values lie on the wire. An operation that has more than version 0 derives its own from this
/// and replaces what differs.
struct PlainWire {
    static constexpr short HighestVersion = 0;
    /// Entries that follow the operation's own in a request's version list, for the versioned records of its reply.
    static constexpr short RecordVersions = 0;
    /// Whether `_end` throws a failure on instead of returning false.
    static constexpr bool Rethrows = false;

    /// `served` is what is left of the server's version list, if the server has sent one.
    template <class... T>
    static void writeRequest(OputStream& out, short /*version*/, [[maybe_unused]] VerList* served, const T&... values) {
        (((!VersionedRecord<T> || servesRecord(served)) ? encode(out, values) : void()), ...);
    }
    template <class... T>
    static void readRequest([[maybe_unused]] IputStream& in, short /*version*/, T&... values) {
        (decode(in, values), ...);
    }
    template <class... T>
    static void writeReply([[maybe_unused]] OputStream& out, short /*version*/, const T&... values) {
        (encode(out, values), ...);
    }
    template <class... T>
    static void readReply([[maybe_unused]] IputStream& in, short /*version*/, T&... values) {
        (decode(in, values), ...);
    }

private:
    /// Takes a record's entry off the list; a record that the server doesn't serve is left out of the request.
    static bool servesRecord(VerList* served);
};

/// One operation of one interface, whatever its parameters are.
class Operation {
public:
    using RequestWriter = std::function<void(OputStream&, short version, VerList* served)>;
    using ReplyWriter = std::function<void(OputStream&, short version)>;
    using ReplyReader = std::function<void(IputStream&, short version)>;

    /// The description of the operation `method` of "Interface.Module". It is never freed: calls may outlast main().
    template <class Wire>
    static const Operation& describe(const char* method, const char* interface) {
        return *new Operation(String(method) + "." + interface, Wire::HighestVersion, Wire::RecordVersions,
                              Wire::Rethrows);
    }

    const String& command() const { return _command; }

    // The caller's side. A request is sent at most three times while the server asks for another version. A failure
    // gives false and leaves its reason as the thread's last.
    bool call(const Handle<ObjectAgent>& agent, const RequestWriter& write, const ReplyReader& read,
              const Handle<CallParams>& params) const;
    /// `write` must own its values: it is kept for resending.
    void begin(const Handle<ObjectAgent>& agent, const Handle<AgentAsync>& async, RequestWriter write,
               const Handle<CallParams>& params, const Handle<Shared>& userData) const;
    bool end(int result, const Handle<IputStream>& reply, const ReplyReader& read) const;

    // The server's side.
    /// Whether the request is in a version that is served; if not, the call is answered with the one that is.
    bool accept(const Handle<ServerCall>& call, short& version) const;
    void answer(const Handle<ServerCall>& call, bool result, const ReplyWriter& write) const;

private:
    class Pending;

    Operation(String command, short HighestVersion, short RecordVersions, bool Rethrows);

    bool knows(int version) const { return version >= 0 && version <= _highestVersion; }
    Handle<OputStream> makeRequest(const Handle<ObjectAgent>& agent, const RequestWriter& write) const;
    bool readReply(int result, const Handle<IputStream>& reply, const ReplyReader& read) const;

    const String _command;
    const short _highestVersion;
    const short _recordVersions;
    const bool _rethrows;
};

} // namespace Common
