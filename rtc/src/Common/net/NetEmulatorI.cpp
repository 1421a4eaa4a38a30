#include "rtc/src/Common/net/NetEmulatorI.h"

namespace Common {
namespace {

using Settings = EmulatedLink::Settings;

constexpr std::pair<const char*, int Settings::*> SettingNames[] = {
    {"Delay", &Settings::delay},   {"Jitter", &Settings::jitter},   {"Loss", &Settings::loss},
    {"BwKbps", &Settings::bwKbps}, {"BufTime", &Settings::bufTime},
};

} // namespace

void NetEmulatorI::setConfig(const String& key, const String& value) {
    const std::lock_guard lock(_mutex);
    _configs[key] = value;
    for (const auto& [name, setting] : SettingNames) {
        if (key == String("NetEmulator.Udp.Send") + name)
            _sendSide.set(setting, value.toInt(0));
        else if (key == String("NetEmulator.Udp.Recv") + name)
            _recvSide.set(setting, value.toInt(0));
    }
}

String NetEmulatorI::getConfig(const String& key) {
    const std::lock_guard lock(_mutex);
    const auto config = _configs.find(key);
    return config == _configs.end() ? String() : config->second;
}

void NetEmulatorI::schedule() {
    _sendSide.schedule();
    _recvSide.schedule();
}

void NetEmulatorI::close() {
    _sendSide.close();
    _recvSide.close();
}

} // namespace Common
