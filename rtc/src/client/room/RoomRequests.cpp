#include "rtc/src/client/room/RoomRequests.h"

#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/client/signalling/Replies.h"
#include "rtc/src/toolbox/Stopwatch.h"

namespace vyx {
namespace {

bool isJoinOrLeave(VyxEvent type) {
    return type == VyxEvent::Join || type == VyxEvent::Leave;
}

} // namespace

std::optional<RoomRequests::Request> RoomRequests::beginRequest(VyxEvent type) {
    if (const std::optional<Request> before = _slot.waiting())
        log(LogWarning, "*** muti request before the server reply event = %d", int(before->type));
    while (!_slot.isClosed()) {
        if (const std::optional<Request> request = _slot.take(type))
            return request;
        expireOverdueRequest();
    }
    replyNoRoom(type);
    return std::nullopt;
}

std::optional<RoomRequests::Request> RoomRequests::beginUrgentRequest(VyxEvent type) {
    const std::optional<Request> request = _slot.takeOver(type);
    if (!request && _slot.isClosed())
        replyNoRoom(type);
    return request;
}

void RoomRequests::submitRequest(const Request& request, const std::string& text) {
    if (_slot.waiting() != request)
        log(LogWarning, "timeout for send request:%d", int(request.type));
    else if (!send(request.type, text))
        replyError(request, VyxOffline, "no send");
}

void RoomRequests::post(const std::string& text) {
    if (!send(VyxEvent::None, text))
        reportError(VyxEvent::None, VyxOffline, "no send");
}

bool RoomRequests::send(VyxEvent type, const std::string& text) {
    const std::string to = _state.publicId();
    _state.lastSendMs = rtc::monotonicMs();
    log(LogDetail, "Request:%d,%s to %s", int(type), withoutSecrets(text).c_str(), to.c_str());
    return _state.services.callbacks.sendSignal(to, text) >= 0;
}

std::optional<RoomRequests::Request> RoomRequests::onReply(const JsonValue& reply, bool isEmptyText) {
    const std::optional<Request> request = _slot.waiting();
    const std::string& result = reply["ret"].written();
    if (isEmptyText) {
        failWaiting(request, VyxNoRoom, "room does not exist");
    } else if (reply["rep"].isEmpty() || (result != "t" && result != "f")) {
        failWaiting(request, VyxFailed, "onReply json type is not correct, parse reply failed");
    } else if (request && isJoinOrLeave(request->type) && readReplyType(reply) != request->type) {
        // It answers the request that the join or the leave has abandoned.
    } else if (result == "f") {
        const JsonValue& reason = reply["reason"];
        failWaiting(request, reason.isScalar() ? reasonToError(reason.written()) : VyxFailed, reason.written());
    } else if (request && request->type == VyxEvent::Join) {
        return request;
    } else if (request) {
        replySuccess(*request, {});
    }
    return std::nullopt;
}

void RoomRequests::replySuccess(const Request& request, std::string_view body) {
    const bool isLeave = request.type == VyxEvent::Leave;
    if (!_slot.end(request, isLeave)) {
        log(LogWarning, "incoming reply success event = %d without request", int(request.type));
        return;
    }
    if (isLeave)
        _drop();
    _state.services.callbacks.reportEvent(request.type, _state.publicId(), body, true);
}

void RoomRequests::replyError(const Request& request, int code, const std::string& reason) {
    if (_slot.end(request, endsRoom(request.type, code)))
        report(request.type, code, reason, true);
    else
        log(LogWarning, "incoming reply error event = %d without request", int(request.type));
}

void RoomRequests::reportError(VyxEvent failed, int code, const std::string& reason) {
    if (!_slot.isClosed())
        report(failed, code, reason, false);
}

void RoomRequests::failWaiting(const std::optional<Request>& request, int code, const std::string& reason) {
    if (request)
        replyError(*request, code, reason);
    else
        reportError(VyxEvent::None, code, reason);
}

void RoomRequests::report(VyxEvent failed, int code, const std::string& reason, bool isReply) {
    std::optional<Request> cutOff;
    if (endsRoom(failed, code)) {
        cutOff = _slot.close();
        _drop();
    }
    _state.services.callbacks.reportError(_state.publicId(), failed, code, reason, isReply);
    if (cutOff)
        replyNoRoom(cutOff->type);
}

void RoomRequests::expireOverdueRequest() {
    if (const std::optional<Request> request = _slot.overdue())
        replyError(*request, VyxTimeout, "timeout");
}

void RoomRequests::onHeartTimeout() {
    if (const std::optional<Request> request = _slot.waiting())
        replyError(*request, VyxTimeout, "timeout");
    reportError(VyxEvent::None, VyxOffline, "timeout");
}

void RoomRequests::close() {
    if (const std::optional<Request> cutOff = _slot.close())
        replyNoRoom(cutOff->type);
}

bool RoomRequests::endsRoom(VyxEvent failed, int code) {
    return isJoinOrLeave(failed) || code == VyxKicked || code == VyxNoRoom || code == VyxOffline;
}

void RoomRequests::replyNoRoom(Callbacks& callbacks, const std::string& roomId, VyxEvent type) {
    if (type == VyxEvent::Leave)
        callbacks.reportEvent(type, roomId, {}, true);
    else if (type == VyxEvent::Join)
        callbacks.reportError(roomId, type, VyxFailed, "sys error", true);
    else
        callbacks.reportError(roomId, type, VyxNoRoom, "invalid room id", true);
}

} // namespace vyx
