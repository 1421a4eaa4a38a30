#include "rtc/src/Common/runtime/application/Settings.h"

#include "Common/FrameworkAgents.h"
#include "Common/Log.h"
#include "Common/Net.h"
#include "rtc/src/Common/transport/AppContext.h"
#include "rtc/src/Common/transport/Upcalls.h"

namespace Common {
namespace {

constexpr const char* DriverKeys[] = {
    "NetEmulator.Udp.SendDelay",
    "NetEmulator.Udp.SendJitter",
    "NetEmulator.Udp.SendLoss",
    "NetEmulator.Udp.SendBwKbps",
    "NetEmulator.Udp.SendBufTime",
    "NetEmulator.Udp.RecvDelay",
    "NetEmulator.Udp.RecvJitter",
    "NetEmulator.Udp.RecvLoss",
    "NetEmulator.Udp.RecvBwKbps",
    "NetEmulator.Udp.RecvBufTime",
    "Network.HostMaps",
};

class LogServerUploader final : public LogUploader {
public:
    explicit LogServerUploader(const Handle<ObjectAgent>& agent) : _server(agent) {}

    void send(const String& prefix, const LogMessageMap& batch, Completion done) override {
        const auto onAnswer = [done](int result, const Handle<IputStream>& reply) {
            done(LogServerAgent::logs_end(result, reply));
        };
        _server.logs_begin(makeAsync(onAnswer), prefix, batch);
    }

private:
    const LogServerAgent _server;
};

} // namespace

void applyLogConfig(const AppContext& context) {
    const Configuration& config = context.config;
    if (const std::optional<String> level = config.find("Log.Level"))
        setLogLevel(level->toInt(0));
    setLogVerbose(config.number("Log.Verbose.ServerCall", 0) != 0, config.number("Log.Verbose.AgentCall", 0) != 0);
    if (const std::optional<String> print = config.find("Log.Print")) {
        const String file = config.text("Log.File");
        setLogPrint(print->toInt(0) != 0, file.empty() ? "/dev/tty" : file);
    }
}

Settings::Settings(const Handle<AppContext>& context, const Handle<NetDriver>& driver)
    : _context(context), _driver(driver) {}

void Settings::apply() {
    std::lock_guard lock(_mutex);
    applyLogConfig(*_context);
    applyLogServer();
    applyNetConfig();
}

void Settings::applyLogServer() {
    const Handle<AgentFactory> agents = _agents;
    const String server = _context->config.text("Log.Server");
    if (!agents || server == _logServer)
        return;
    _logServer = server;
    const Handle<ObjectAgent> agent = server.empty() ? nullptr : agents->createAgent(server, nullptr);
    setLogAgent(agent ? makeHandle<LogServerUploader>(agent) : nullptr);
}

void Settings::applyNetConfig() {
    for (const char* key : DriverKeys) {
        const String value = _context->config.text(key);
        _driver->setConfig(key, value);
        _context->statistics.set(key, value);
    }
}

} // namespace Common
