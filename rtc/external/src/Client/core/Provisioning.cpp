#include "rtc/external/src/Client/core/Provisioning.h"

#include "rtc/external/src/AccessRouter/AccessRouter.h"

using AccessRouter::AccessEntryAgent;

namespace Client {
namespace {

constexpr unsigned FirstRetry = 1000;
constexpr unsigned BackgroundInterval = 300'000;
constexpr unsigned Day = 24 * Hour;

} // namespace

Provisioning::Provisioning(ClientCore& core, const String& accessEntry, const String& appKey)
    : _core(core), _entry(core.createDirectAgent(accessEntry)), _appKey(appKey) {
    if (!_entry)
        throw Common::Exception("invalid access entry:" + accessEntry);
}

String Provisioning::config(const String& name) const {
    if (name == "DomainName")
        return _domain;
    const auto entry = _configs.find(name);
    return entry == _configs.end() ? String() : entry->second;
}

Handle<ObjectAgent> Provisioning::userEntryAgent() const {
    const String id = config("UserEntry");
    Handle<ObjectAgent> agent = id.empty() || !_core.application ? nullptr : _core.application->createAgent(id, true);
    if (agent) {
        agent->setTimeout(DirectCallTimeout);
        agent->setNetworkErrorRetry(NetworkErrorRetry);
        agent->setRqstRandom(false);
    }
    return agent;
}

void Provisioning::check() {
    if (!_needed || _call.isOutstanding() || !_retry.isDue())
        return;
    if (_core.background && !_backgroundAttempt.restartAfter(BackgroundInterval))
        return;
    _unreported = false;
    _outcome = ReasonNone;
    _retry.countAttempt(FirstRetry);
    _call.start([entry = AccessEntryAgent(_entry), key = _appKey](auto& done) { entry.getConfigs_begin(done, key); },
                std::bind_front(&Provisioning::onReply, this));
    Common::log(Common::LogDebug, "Common", "getConfigs_begin");
}

void Provisioning::onReply(int result, const Handle<IputStream>& reply) {
    String domain;
    StrStrMap configs;
    Common::StrVec routers;
    _unreported = true;
    if (!AccessEntryAgent::getConfigs_end(result, reply, domain, configs, routers))
        return fail(Common::getLastReason());
    _domain = domain;
    _configs = std::move(configs);
    // An entry that has no routers just now takes none away.
    _needed = routers.empty();
    if (!_needed)
        _routers = std::move(routers);
    logDebug("getConfigs success, domain:" + describe());
}

void Provisioning::fail(const String& reason) {
    logWarning("getConfigs failed:" + reason);
    if (reason.startsWith("agent-error")) {
        _outcome = ReasonNetwork;
        _retry.since.restart();
    } else {
        _outcome = reason.startsWith("appkey-error") ? ReasonAppKey : ReasonOther;
        _retry.wait(Backoff::Longest);
    }
}

String Provisioning::describe() const {
    String text = _domain + "\r\nrouters:\r\n";
    for (const String& router : _routers)
        text += "    " + router + "\r\n";
    text += "configs:\r\n";
    for (const auto& [key, value] : _configs)
        text += "    " + key + "->" + value + "\r\n";
    return text;
}

std::optional<Reason> Provisioning::takeOutcome() {
    return std::exchange(_unreported, false) ? std::optional(_outcome) : std::nullopt;
}

void Provisioning::renew() {
    _needed = true;
    _unreported = false;
    _retry.delay = 0;
}

void Provisioning::renewIfStale(unsigned sinceSignOfLife) {
    if (!_needed && (_retry.since.elapsed() >= Day || sinceSignOfLife >= Hour))
        renew();
}

bool Provisioning::hurry() {
    const bool applies = _needed && (_outcome == ReasonNone || _outcome == ReasonNetwork);
    if (applies)
        _retry.delay = 0;
    return applies;
}

} // namespace Client
