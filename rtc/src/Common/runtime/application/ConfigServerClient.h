#pragma once

#include "Common/Containers.h"
#include "Common/Handle.h"

#include <atomic>
#include <map>
#include <mutex>
#include <set>

namespace Common {

class ConfigListener;
class ObjectAgent;
class Settings;
struct AppContext;

/// Fetches the application's configuration from the server that "Config.Server" names, keeps a copy for the next start
/// ("<full name>_cfg.xml" in the working folder), and tells listeners of the keys that the server reports as changed.
class ConfigServerClient final : public virtual Shared {
public:
    /// Puts the last run's copy, if there is one, into the configuration.
    static void readCache(AppContext& context);

    /// Without an agent it does nothing.
    ConfigServerClient(const Handle<AppContext>& context, const Handle<Settings>& settings,
                       const Handle<ObjectAgent>& agent);

    void poll();

    void addListener(const String& key, const Handle<ConfigListener>& listener);
    void removeListener(const String& key, const Handle<ConfigListener>& listener);
    /// Lets the listeners go, which may well hold the application.
    void close();

private:
    using Listeners = std::set<Handle<ConfigListener>>;

    void fetchAll();
    void fetchChanges();
    void applyServerConfigs(const StrStrMap& values);
    void notifyConfigChanges(const StrSet& keys);
    Listeners nearestListeners(String key);

    const Handle<AppContext> _context;
    const Handle<Settings> _settings;
    const Handle<ObjectAgent> _agent;

    std::atomic<bool> _needsAll = true;
    std::atomic<bool> _fetchingAll = false;
    std::atomic<bool> _fetchingChanges = false;
    std::atomic<long long> _version = 0;

    std::mutex _mutex;
    std::map<String, Listeners> _listeners;
};

} // namespace Common
