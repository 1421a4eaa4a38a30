#include "rtc/src/client/transport/Callbacks.h"

#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/client/signalling/Events.h"
#include "rtc/src/toolbox/Guard.h"

namespace vyx {
namespace {

/// The callbacks that the present thread is inside of.
thread_local int runningHere = 0;

} // namespace

void Callbacks::setEventCallback(VyxEventCb callback) {
    auto slot = std::make_shared<const VyxEventCb>(std::move(callback));
    const std::lock_guard lock(_mutex);
    _event.swap(slot);
}

void Callbacks::setSenders(VyxSendCb signal, VyxSendCb media) {
    auto signalSlot = std::make_shared<const VyxSendCb>(std::move(signal));
    auto mediaSlot = std::make_shared<const VyxSendCb>(std::move(media));
    const std::lock_guard lock(_mutex);
    _signal.swap(signalSlot);
    _media.swap(mediaSlot);
}

bool Callbacks::hasEventCallback() const {
    const std::lock_guard lock(_mutex);
    return _event != nullptr;
}

bool Callbacks::hasSenders() const {
    const std::lock_guard lock(_mutex);
    return _signal != nullptr;
}

void Callbacks::clear() {
    // What the callbacks have captured is destroyed after the lock has been released.
    Slot<VyxEventCb> event;
    Slot<VyxSendCb> signal;
    Slot<VyxSendCb> media;
    const std::lock_guard lock(_mutex);
    _event.swap(event);
    _signal.swap(signal);
    _media.swap(media);
}

void Callbacks::awaitIdle() {
    std::unique_lock lock(_mutex);
    _idle.wait(lock, [this] { return _running <= runningHere; });
}

template <class Function, class Call>
void Callbacks::run(const Slot<Function>& slot, Call call) {
    std::unique_lock lock(_mutex);
    Slot<Function> callback = slot;
    if (!callback)
        return;
    ++_running;
    lock.unlock();

    ++runningHere;
    rtc::guarded("Vyx callback", [&] { call(*callback); });
    --runningHere;
    callback.reset();

    lock.lock();
    --_running;
    _idle.notify_all();
}

void Callbacks::reportRaw(bool isReply, VyxEvent type, std::string_view text) {
    run(_event, [&](const VyxEventCb& callback) { callback(isReply, type, text); });
}

void Callbacks::reportEvent(VyxEvent type, std::string_view roomId, std::string_view body, bool isReply) {
    reportRaw(isReply, type, writeEvent(type, roomId, body));
}

void Callbacks::reportError(const std::string& roomId, VyxEvent failed, int code, const std::string& reason,
                            bool isReply) {
    log(LogWarning, "eventType=%d, errorType=%d, reason==%s, roomId=%s, bReply=%d", int(failed), code, reason.c_str(),
        roomId.c_str(), isReply);
    reportRaw(isReply, VyxEvent::Error, writeErrorEvent(roomId, failed, code, reason));
}

int Callbacks::sendSignal(std::string_view to, std::string_view text) {
    return send(_signal, to, rtc::asBytes(text));
}

int Callbacks::sendMedia(std::string_view to, rtc::ByteSpan datagram) {
    return send(_media, to, datagram);
}

int Callbacks::send(const Slot<VyxSendCb>& slot, std::string_view to, rtc::ByteSpan data) {
    int result = VyxFailed;
    run(slot, [&](const VyxSendCb& callback) { result = callback(to, data); });
    return result;
}

} // namespace vyx
