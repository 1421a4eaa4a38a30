#include "rtc/external/src/Client/core/MessageReceivers.h"

namespace Client {

bool MessageReceivers::add(const String& name, const Handle<MessageReceiver>& receiver) {
    if (!_core.application || !_receivers.try_emplace(name, receiver).second) {
        Common::delayRelease(receiver);
        return false;
    }
    logDebug("addMessageReceiver:" + name + ":" + String(_receivers.size()));
    return true;
}

void MessageReceivers::remove(const String& name) {
    if (const auto removed = _receivers.extract(name))
        _core.afterUnlock([receiver = std::move(removed.mapped())] {});
    logDebug("removeMessageReceiver:" + name + ":" + String(_receivers.size()));
}

void MessageReceivers::clear() {
    _core.afterUnlock([receivers = std::exchange(_receivers, {})] {});
}

Handle<MessageReceiver> MessageReceivers::find(const String& name) const {
    auto entry = _receivers.find(name);
    for (int length = name.size(); length >= 0 && entry == _receivers.end(); --length) {
        if (length == 0 || name.view()[std::size_t(length) - 1] == '.')
            entry = _receivers.find(name.substr(0, length) + "*");
    }
    return entry == _receivers.end() ? nullptr : entry->second;
}

} // namespace Client
