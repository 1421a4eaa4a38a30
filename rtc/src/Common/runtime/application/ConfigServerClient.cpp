#include "rtc/src/Common/runtime/application/ConfigServerClient.h"

#include "Common/Application.h"
#include "Common/FrameworkAgents.h"
#include "rtc/src/Common/runtime/application/ConfigFile.h"
#include "rtc/src/Common/runtime/application/Settings.h"
#include "rtc/src/Common/transport/AppContext.h"
#include "rtc/src/Common/transport/FailureFrom.h"

#include <fcntl.h>
#include <fstream>
#include <unistd.h>

namespace Common {
namespace {

String cachePath(const AppContext& context) {
    return context.fullName + "_cfg.xml";
}

// The keys become the names of elements, so those that can't be such are left out.
void writeCache(const AppContext& context, StrStrMap values) {
    if (!isXmlName(context.fullName))
        return;
    std::erase_if(values, [](const auto& entry) { return !isXmlName(entry.first); });
    const Handle<OputStream> out = OputStream::create(StreamXml);
    textWrite(*out, context.fullName, values);

    // For its owner alone: the locator's passwords may be among the values.
    const String path = cachePath(context);
    if (const int created = open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600); created >= 0)
        ::close(created);
    std::ofstream(path.str(), std::ios::binary) << out->getText().view();
}

} // namespace

void ConfigServerClient::readCache(AppContext& context) {
    const std::optional<String> text = readWholeFile(cachePath(context));
    try {
        if (StrStrMap values; text && textRead(*IputStream::create(StreamXml, *text), context.fullName, values))
            context.config.replaceServerValues(values);
    } catch (const Exception&) {
        // The server's next answer replaces a broken copy.
    }
}

ConfigServerClient::ConfigServerClient(const Handle<AppContext>& context, const Handle<Settings>& settings,
                                       const Handle<ObjectAgent>& agent)
    : _context(context), _settings(settings), _agent(agent) {}

void ConfigServerClient::poll() {
    if (!_agent)
        return;
    if (_needsAll && !_fetchingAll.exchange(true))
        fetchAll();
    else if (!_fetchingChanges.exchange(true))
        fetchChanges();
}

// The need is struck off before asking, so that a change which is reported meanwhile calls for another fetch.
void ConfigServerClient::fetchAll() {
    _needsAll = false;
    const auto onAnswer = [this, self = Handle<Shared>(this)](int result, const Handle<IputStream>& reply) {
        if (StrStrMap values; ConfigServerAgent::getConfigs_end(result, reply, values))
            applyServerConfigs(values);
        else
            _needsAll = true;
        _fetchingAll = false;
    };
    ConfigServerAgent(_agent).getConfigs_begin(makeAsync(onAnswer), _context->fullName);
}

void ConfigServerClient::fetchChanges() {
    const auto onAnswer = [this, self = Handle<Shared>(this)](int result, const Handle<IputStream>& reply) {
        StrSet keys;
        long long version = 0;
        if (ConfigServerAgent::updateChanges_end(result, reply, keys, version)) {
            _version = version;
            notifyConfigChanges(keys);
        }
        _fetchingChanges = false;
    };
    ConfigServerAgent(_agent).updateChanges_begin(makeAsync(onAnswer), _context->fullName, _version);
}

void ConfigServerClient::applyServerConfigs(const StrStrMap& values) {
    if (!_context->config.replaceServerValues(values))
        return;
    _settings->apply();
    writeCache(*_context, values);
}

void ConfigServerClient::notifyConfigChanges(const StrSet& keys) {
    for (const String& key : keys) {
        if (key == "Server.Config") {
            _needsAll = true;
            continue;
        }
        for (const Handle<ConfigListener>& listener : nearestListeners(key))
            guarded("ConfigListener::onConfigChanged", [&] { listener->onConfigChanged(key); });
    }
}

ConfigServerClient::Listeners ConfigServerClient::nearestListeners(String key) {
    std::lock_guard lock(_mutex);
    for (;; key = key.substr(0, std::max(key.rfind('.', -1), 0))) {
        if (const auto entry = _listeners.find(key); entry != _listeners.end())
            return entry->second;
        if (key.empty())
            return {};
    }
}

void ConfigServerClient::addListener(const String& key, const Handle<ConfigListener>& listener) {
    std::lock_guard lock(_mutex);
    _listeners[key].insert(listener);
}

void ConfigServerClient::removeListener(const String& key, const Handle<ConfigListener>& listener) {
    std::lock_guard lock(_mutex);
    Listeners& listeners = _listeners[key];
    listeners.erase(listener);
    if (listeners.empty())
        _listeners.erase(key);
}

void ConfigServerClient::close() {
    std::map<String, Listeners> dropped;
    std::lock_guard lock(_mutex);
    dropped.swap(_listeners);
}

} // namespace Common
