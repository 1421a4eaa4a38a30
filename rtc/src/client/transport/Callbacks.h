#pragma once

#include "rtc/src/client/base/VyxTypes.h"

#include <condition_variable>
#include <memory>
#include <mutex>

namespace vyx {

/// The caller's three callbacks, through which everything leaves the room client. They run without a lock, on any
/// thread and nested, and are counted meanwhile so that the client can wait for the last of them.
class Callbacks {
public:
    void setEventCallback(VyxEventCb callback);
    void setSenders(VyxSendCb signal, VyxSendCb media);
    bool hasEventCallback() const;
    bool hasSenders() const;

    /// No callback begins from now on.
    void clear();
    /// Waits until none runs on another thread.
    void awaitIdle();

    void reportRaw(bool isReply, VyxEvent type, std::string_view text);
    void reportEvent(VyxEvent type, std::string_view roomId, std::string_view body, bool isReply);
    void reportError(const std::string& roomId, VyxEvent failed, int code, const std::string& reason, bool isReply);

    /// Both give the callback's result, or -1 without one.
    int sendSignal(std::string_view to, std::string_view text);
    int sendMedia(std::string_view to, rtc::ByteSpan datagram);

private:
    template <class Function>
    using Slot = std::shared_ptr<const Function>;

    template <class Function, class Call>
    void run(const Slot<Function>& slot, Call call);
    int send(const Slot<VyxSendCb>& slot, std::string_view to, rtc::ByteSpan data);

    mutable std::mutex _mutex;
    std::condition_variable _idle;
    int _running = 0;
    Slot<VyxEventCb> _event;
    Slot<VyxSendCb> _signal;
    Slot<VyxSendCb> _media;
};

} // namespace vyx
