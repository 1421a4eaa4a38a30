#pragma once

#include "rtc/external/src/Client/core/ClientCore.h"

#include <map>

namespace Client {

/// Who gets the messages of which name.
class MessageReceivers {
public:
    explicit MessageReceivers(ClientCore& core) : _core(core) {}

    bool add(const String& name, const Handle<MessageReceiver>& receiver);
    void remove(const String& name);
    void clear();

    /// For "a.b.c" the receiver of that name, else of "a.b.*", of "a.*", of "*"; or none.
    Handle<MessageReceiver> find(const String& name) const;

private:
    ClientCore& _core;
    std::map<String, Handle<MessageReceiver>> _receivers;
};

} // namespace Client
