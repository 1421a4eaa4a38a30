#pragma once

#include "Common/Handle.h"
#include "Common/Stream.h"
#include "Common/String.h"

namespace Common {

class Adapter;
class Connection;
class NetReceiver;
class NetSender;
class ObjectAgent;
class ObjectServer;
class RequestReceiver;
struct ObjectId;

/// Told on a processor thread that a connection came up or went down. It hears the state at that moment, so two
/// changes in quick succession may both be told as the second.
class ConnectionListener : public virtual Shared {
public:
    virtual void onConnected(const Handle<Connection>& connection) = 0;
    virtual void onDisconnected(const Handle<Connection>& connection) = 0;
};

/// Takes the raw data that travels on a connection beside its calls, in the order of arrival.
/// A class that overrides one overload unhides the other with `using DataReceiver::onRecvData;`.
class DataReceiver : public virtual Shared {
public:
    virtual void onRecvData(const Handle<Connection>&, const Stream&) {}
    /// The form that the connection calls.
    virtual void onRecvData(const Handle<Connection>& connection, int, int, const Stream& data) {
        onRecvData(connection, data);
    }
};

/// The way to one peer, for calls in both directions and for raw data. Any thread may use it.
class Connection : public virtual Shared {
public:
    /// A custom NetSender passes the bytes that it receives to this receiver.
    virtual Handle<NetReceiver> getNetReceiver() = 0;

    /// An agent whose calls all go over this connection; empty for an id that is invalid.
    virtual Handle<ObjectAgent> createAgent(const String& objectId, bool cached) = 0;
    virtual Handle<ObjectAgent> createAgent(const ObjectId& objectId, bool cached) = 0;

    /// Requests that arrive here go to the server of their identity, else to the adapter, else to the receiver.
    virtual bool addServer(const String& identity, const Handle<ObjectServer>& server) = 0;
    virtual void removeServer(const String& identity) = 0;
    virtual bool setAdapter(const Handle<Adapter>& adapter) = 0;
    virtual void setRequestReceiver(const Handle<RequestReceiver>& receiver) = 0;

    /// How long it may be idle, and a request unanswered; at least 6 seconds.
    virtual void setTimeout(int seconds) = 0;
    /// "tcp", "stcp", "udp" or "sudp".
    virtual String getProtocol() = 0;
    virtual Handle<NetSender> getSender() = 0;
    /// The sender that carries the traffic now: that of the TCP partner while UDP doesn't get through.
    virtual Handle<NetSender> getActiveSender() = 0;
    /// Changes whenever the peer comes to see us on another connection: when the traffic has moved to the TCP partner
    /// or back, and when the peer has lost its end, say because a NAT has given us another port. What was bound to the
    /// connection at the peer must then be bound again. The number is odd while the partner carries the traffic.
    virtual unsigned getPairSwitches() = 0;

    virtual bool isReleased() = 0;
    /// Takes no new calls, tells the peer, lets the listener and the receivers go, and closes a few seconds later.
    virtual void release() = 0;
    /// A listener that comes after the connection is up is told so: an agent shows its connection only once it
    /// connects.
    virtual void setListener(const Handle<ConnectionListener>& listener) = 0;

    /// Without `inProcessor`, raw datagrams are delivered on the poll thread.
    virtual void setDataReceiver(const Handle<DataReceiver>& receiver, bool inProcessor) = 0;
    bool sendData(const Stream& data) { return sendData(0, 0, data); }
    virtual bool sendData(int, int, const Stream& data) = 0;
};

} // namespace Common
