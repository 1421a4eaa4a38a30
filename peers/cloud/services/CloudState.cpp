#include "peers/cloud/services/CloudState.h"

#include "Common/Time.h"
#include "Common/Util.h"
#include "peers/cloud/SecretPrefix.h"
#include "rtc/external/src/Client/ClientServers.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <random>

using namespace Common;

namespace peers {
namespace {

constexpr unsigned CheckAliveInterval = 30'000;
constexpr long long FirstUserId = 1001;

struct AccountName {
    rtc::User::Relation identity;
    String domain;
};

/// "[kind:id@domain]", of which only the id is needed. An id may have an at sign of its own.
AccountName parse(String text) {
    String domain;
    if (const int at = text.rfind('@'); text.startsWith("[") && text.view().ends_with(']') && at > 0) {
        domain = text.substr(at + 1, text.size() - at - 2);
        text = text.substr(1, at - 1);
    }
    const int colon = text.find(':');
    return {{colon < 0 ? String(UserName) : text.substr(0, colon), text.substr(colon + 1)}, domain};
}

} // namespace

CloudAccount* CloudState::createAccount(const rtc::User::RelationVec& identities, const String& password) {
    if (std::any_of(identities.begin(), identities.end(), [&](const auto& identity) { return findAccount(identity); }))
        return nullptr;
    return &addAccount(identities, password);
}

CloudAccount& CloudState::addAccount(const rtc::User::RelationVec& identities, const String& password) {
    const String userId(FirstUserId + std::ssize(_accounts));
    return _accounts.emplace(userId, CloudAccount{userId, password, identities}).first->second;
}

StrVec CloudState::knownPasswords(const rtc::User::Relation& identity) const {
    return knownUsers && identity.type == UserName ? knownUsers(identity.id) : StrVec();
}

StrVec CloudState::passwordsOf(const CloudAccount& account) const {
    if (authorisesByCode)
        return rtc::wallMs() / 1000 < account.granted.end ? StrVec{account.granted.password} : StrVec();
    const StrVec known = knownPasswords(account.identities.front());
    return known.empty() ? StrVec{account.password} : known;
}

CloudAccount* CloudState::findAccount(const rtc::User::Relation& identity) {
    for (auto& [userId, account] : _accounts) {
        for (const rtc::User::Relation& known : account.identities) {
            if (known.type == identity.type && known.id == identity.id)
                return &account;
        }
    }
    return knownPasswords(identity).empty() ? nullptr : &addAccount({identity}, makeSecret());
}

CloudAccount* CloudState::findAccount(const String& account) {
    return isOfThisDomain(account) ? findAccount(parse(account).identity) : nullptr;
}

CloudAccount* CloudState::findUser(const String& userId) {
    const auto entry = _accounts.find(userId);
    return entry == _accounts.end() ? nullptr : &entry->second;
}

CloudSession* CloudState::newestSession(const String& account) {
    CloudAccount* found = findAccount(account);
    return found && !found->sessions.empty() ? &found->sessions.back() : nullptr;
}

bool CloudState::isOfThisDomain(const String& account) const {
    const String named = parse(account).domain;
    return named.empty() || named == domain;
}

CloudState::Login CloudState::loginOf(const String& token) {
    for (auto& [userId, account] : _accounts) {
        for (CloudSession& session : account.sessions) {
            if (!token.empty() && session.token == token)
                return {account, session};
        }
    }
    throw Exception("token-error");
}

Caller CloudState::identify(const String& token) {
    const std::lock_guard lock(mutex);
    const Login login = loginOf(token);
    return {login.account.userId, login.session.accountId, login.session.id};
}

void CloudState::setRelay(const Handle<Application>& application, const String& adapter) {
    const std::lock_guard lock(mutex);
    _application = application;
    _relayAdapter = adapter;
}

Handle<ObjectAgent> CloudState::relayAgent(const CloudAccount& account, const String& identity) const {
    return _application->createAgent(account.userId + "/" + identity + "@" + _relayAdapter, false);
}

void CloudState::pushMessage(const CloudAccount& account, const String& name, const StrStrMap& params,
                             const Stream& data) const {
    Client::MessageReceiverAgent(relayAgent(account, "MessageReceiver"))
        .recvOnlineMessage_begin(nullptr, name, params, data);
}

void CloudState::onSchd() {
    const std::lock_guard lock(mutex);
    if (!checkingAlive || getCurTicks() - _checkTicks < CheckAliveInterval)
        return;
    _checkTicks = getCurTicks();
    forEachSession([](const CloudSession& session) {
        if (const Client::ClientAgent client = session.clientAgent())
            client.checkAlive_begin(nullptr);
    });
}

// While the processors still run, so that whoever waits for a relayed request hears that it has failed.
void CloudState::onDeactivate() {
    const std::lock_guard lock(mutex);
    _accounts.clear();
}

String makeSecret() {
    std::random_device source;
    return formatString("%s%08x%08x%08x", SecretPrefix, source(), source(), source());
}

} // namespace peers
