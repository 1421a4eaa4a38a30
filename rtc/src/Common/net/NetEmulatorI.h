#pragma once

#include "Common/String.h"
#include "rtc/src/Common/net/EmulatedLink.h"

#include <map>
#include <mutex>

namespace Common {

/// The bad network that the "NetEmulator.Udp.*" settings put in the way of all datagrams. Any thread may use it.
class NetEmulatorI {
public:
    /// Other keys are only remembered.
    void setConfig(const String& key, const String& value);
    String getConfig(const String& key);

    EmulatedLink& sendSide() { return _sendSide; }
    EmulatedLink& recvSide() { return _recvSide; }

    void schedule();
    void close();

private:
    std::mutex _mutex;
    std::map<String, String> _configs;
    EmulatedLink _sendSide;
    EmulatedLink _recvSide;
};

} // namespace Common
