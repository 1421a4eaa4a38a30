#include "rtc/external/src/Client/core/Properties.h"

#include "Common/Random.h"
#include "rtc/external/src/Account/Account.h"

using Account::ClientSessionAgent;

namespace Client {
namespace {

constexpr unsigned CallInterval = 3000;
constexpr const char* ClientIdName = "ClientId";

/// The log is kept and uploaded, and whoever has a push token can reach the device.
String describe(const String& name, const String& value) {
    return name + "->" + (name.view().ends_with("Token") ? String("***") : value);
}

} // namespace

Properties::Properties(ClientCore& core, const AccountSession& session)
    : _core(core), _session(session), _clientId(Common::createRandId()) {}

void Properties::set(const String& name, const String& value) {
    store(name, value);
    if (name == ClientIdName)
        return;
    markChanged();
    logDebug("setClientProperty:" + describe(name, value));
}

void Properties::set(const StrStrMap& properties) {
    String text = "setClientPropertys:";
    for (const auto& [name, value] : properties) {
        store(name, value);
        text += describe(name, value) + ";";
    }
    markChanged();
    logDebug(text);
}

void Properties::store(const String& name, const String& value) {
    (name == ClientIdName ? _clientId : _values[name]) = value;
}

void Properties::markChanged() {
    _changed = true;
    _lastCall = Stopwatch::due();
    _failures.reset();
}

StrStrMap Properties::takeForLogin() {
    _changed = false;
    // Its values may be older by now, and its failure would have these published again.
    _call.cancel();
    return _values;
}

void Properties::check() {
    if (!_changed || _call.isOutstanding() || (_core.background && !_failures.isZero()))
        return;
    if (!_lastCall.restartAfter(CallInterval))
        return;
    _changed = false;
    _call.start([agent = ClientSessionAgent(_session.agent()),
                 values = _values](auto& done) { agent.setProps_begin(done, values); },
                std::bind_front(&Properties::onReply, this));
    logDebug("setProps_begin");
}

void Properties::onReply(int result, const Handle<IputStream>& reply) {
    if (ClientSessionAgent::setProps_end(result, reply)) {
        logDebug("setProps successed");
        return _failures.reset();
    }
    logWarning("setProps failed:" + Common::getLastReason());
    _changed = true;
    _failures.add();
}

void Properties::cancel() {
    _call.cancel();
    _failures.reset();
}

void Properties::forget() {
    _changed = false;
    _lastCall = Stopwatch::due();
    _failures.reset();
}

} // namespace Client
