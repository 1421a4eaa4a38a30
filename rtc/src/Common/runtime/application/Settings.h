#pragma once

#include "Common/Handle.h"
#include "Common/String.h"

#include <mutex>

namespace Common {

class AgentFactory;
class NetDriver;
struct AppContext;

/// The "Log." settings other than the server. They hold for the whole process.
void applyLogConfig(const AppContext& context);

/// Hands the settings of the log and the network to those whom they concern, whenever they may have changed.
class Settings final : public virtual Shared {
public:
    Settings(const Handle<AppContext>& context, const Handle<NetDriver>& driver);

    void apply();
    void applyNetConfig();
    /// The log server is used only while there are agents to reach it with.
    void setAgents(const Handle<AgentFactory>& agents) { _agents = agents; }

private:
    void applyLogServer();

    const Handle<AppContext> _context;
    const Handle<NetDriver> _driver;
    Handle<AgentFactory> _agents;

    std::recursive_mutex _mutex; ///< so that of two changes the later is applied last
    String _logServer;
};

} // namespace Common
