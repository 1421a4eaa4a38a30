#pragma once

#include "Common/Descriptor.h"
#include "Common/NetAddr.h"
#include "rtc/src/Common/net/NetPoll.h"

#include <sys/socket.h>

#include <atomic>
#include <shared_mutex>
#include <span>

namespace Common {

/// One socket with its place in the poll set. Any thread may use it, also while another closes it: the descriptor is
/// closed only between calls, since its number may at once belong to a new socket.
///
/// Sends and receives return a count, or -1. After -1, `removed` tells a socket that is given up, and that its owner
/// must close, from one that may work again later.
class net_entity {
public:
    net_entity(net_poll& poll, Descriptor socket) : _poll(poll), _socket(std::move(socket)) {}
    ~net_entity() { close(); }

    /// Enters the poll set; a refusal is logged under the name of `caller`.
    bool watch(NetListener& owner, bool wantWrite, const char* caller);
    void setWantWrite(bool wantWrite) { _poll.setWantWrite(_key, wantWrite); }
    /// The port is free when this returns.
    void close();
    bool removed() const { return _removed; }

    /// Calls `call` with the descriptor, which stays open meanwhile; without one, the result is `refusal`.
    template <class Result, class Call>
    Result use(Result refusal, const Call& call) {
        // Asking first keeps a stream of refused calls from holding `close` off.
        if (_removed)
            return refusal;
        const std::shared_lock lock(_inUse);
        if (!_socket)
            return refusal;
        return call(_socket.get());
    }

    Descriptor accept();
    /// `remote` is for the log.
    int send(std::span<iovec> pieces, const net_addr& remote);
    int recv(std::span<unsigned char> buffer, const net_addr& remote);

    int sendTo(std::span<iovec> datagram, const net_addr& to);
    /// Fills as many of the messages as there are datagrams waiting.
    int recvFrom(std::span<mmsghdr> messages);

private:
    struct Outcome {
        int count;
        int error; ///< 0 for a call that worked, or that wasn't made as the socket is closed
    };

    template <class Call>
    Outcome transfer(const Call& call);

    net_poll& _poll;
    net_poll::Key _key = 0;
    std::shared_mutex _inUse;
    Descriptor _socket;
    std::atomic<bool> _removed = false;
    std::atomic<bool> _sent = false; ///< a datagram went out since the last failed receive
};

} // namespace Common
