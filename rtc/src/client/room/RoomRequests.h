#pragma once

#include "rtc/src/client/room/RequestSlot.h"
#include "rtc/src/client/room/RoomState.h"

namespace vyx {

/// Sends a room's requests and reports how they end. Some failures end the room as well. It is then dropped before the
/// caller hears of it, so that the callback may join it anew.
class RoomRequests {
public:
    using Request = RequestSlot::Request;

    /// `drop` takes the room out of the client; it may be called more than once.
    RoomRequests(RoomState& state, std::function<void()> drop) : _state(state), _drop(std::move(drop)) {}

    /// Waits for the request before. When it gives nothing the room is gone, and that has been reported.
    std::optional<Request> beginRequest(VyxEvent type);
    /// For a join or a leave, which abandons the request before. When it gives nothing there is nothing more to do.
    std::optional<Request> beginUrgentRequest(VyxEvent type);
    void submitRequest(const Request& request, const std::string& text);
    /// For a request that expects no reply.
    void post(const std::string& text);

    /// Ends the waiting request with the reply, unless that is a successful join: then it gives that request, for the
    /// room to end once it has read the reply.
    std::optional<Request> onReply(const JsonValue& reply, bool isEmptyText);
    void replySuccess(const Request& request, std::string_view body);
    void replyError(const Request& request, int code, const std::string& reason);
    /// A failure that answers no request.
    void reportError(VyxEvent failed, int code, const std::string& reason);

    void expireOverdueRequest();
    /// The server has fallen silent: fails the waiting request, and ends the room.
    void onHeartTimeout();

    /// Both end all requests for good. `close` tells the waiting one that the room is gone; `abandon` tells it nothing.
    void close();
    void abandon() { _slot.close(); }

    /// Whether such a failure leaves no room behind.
    static bool endsRoom(VyxEvent failed, int code);
    /// The reply to a request for a room that doesn't exist.
    static void replyNoRoom(Callbacks& callbacks, const std::string& roomId, VyxEvent type);

private:
    bool send(VyxEvent type, const std::string& text);
    void failWaiting(const std::optional<Request>& request, int code, const std::string& reason);
    void report(VyxEvent failed, int code, const std::string& reason, bool isReply);
    void replyNoRoom(VyxEvent type) { replyNoRoom(_state.services.callbacks, _state.publicId(), type); }

    RoomState& _state;
    const std::function<void()> _drop;
    RequestSlot _slot;
};

} // namespace vyx
