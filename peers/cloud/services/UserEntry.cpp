#include "Common/Random.h"
#include "peers/cloud/services/Services.h"
#include "rtc/src/base64/Base64.h"
#include "rtc/src/toolbox/Stopwatch.h"

using namespace Common;

namespace peers {
namespace {

enum Registration { Free = 0, Registered = 1 };

class Entry final : public CloudService<rtc::User::UserEntryServer> {
public:
    using CloudService::CloudService;

    bool __ex(const Call& call, const String& command, const Handle<IputStream>& params) override {
        if (paramOf(call, "domainname") != state().domain)
            throw Exception("domain-error");
        return CloudService::__ex(call, command, params);
    }

    bool getRegisterInfo(const Call&, const rtc::User::Relation& identity, int& registration) override {
        registration = state().findAccount(identity) ? Registered : Free;
        return true;
    }

    /// An account that comes without a user name is given one.
    bool createUser(const Call&, const rtc::User::RelationVec& given, const String& password, const bool&,
                    const StrStrMap& properties, String& privateId, String& userName) override {
        rtc::User::RelationVec identities = given;
        std::erase_if(identities, [](const auto& identity) { return identity.id.empty(); });
        const auto named = std::ranges::find(identities, UserName, &rtc::User::Relation::type);
        userName = named != identities.end()
                       ? named->id
                       : identities.emplace_back(rtc::User::Relation{UserName, createRandId()}).id;

        CloudAccount* account = state().createAccount(identities, password);
        if (!account)
            throw Exception("normal-error:username_exist");
        account->properties = properties;
        privateId = account->userId;
        return true;
    }

    bool requestAuth(const Call&, const rtc::User::Relation& identity, const String&, const rtc::User::AuthMode&,
                     StrStrMap& answer) override {
        Authorisation& pending = accountOf(identity).pending;
        pending = {.nonce = makeSecret()};
        answer["authCode"] = pending.nonce;
        return true;
    }

    /// A code is good once.
    bool getPwdWithAuthCode(const Call&, const rtc::User::Relation& identity, const String&, const String& code,
                            String& password) override {
        CloudAccount& account = accountOf(identity);
        if (code.empty() || code != account.pending.code)
            throw Exception("normal-error:auth_code_error");
        if (account.pending.end <= rtc::wallMs() / 1000)
            throw Exception("normal-error:auth_code_expire");
        account.granted = std::exchange(account.pending, {});
        password = account.granted.password = makeSecret();
        return true;
    }

    /// Gives the user ids, by the identities that were found.
    bool findContacts(const Call&, const StrVec&, const String& type, const StrVec& ids, StrStrMap& found) override {
        for (const String& id : ids) {
            if (const CloudAccount* account = state().findAccount(rtc::User::Relation{type, id}))
                found[id] = account->userId;
        }
        return true;
    }

private:
    CloudAccount& accountOf(const rtc::User::Relation& identity) const {
        CloudAccount* account = state().findAccount(identity);
        if (!account)
            throw Exception("account-error");
        return *account;
    }
};

} // namespace

String issueAuthCode(CloudAccount& account, const String& nonce, std::chrono::seconds validity) {
    Authorisation& pending = account.pending;
    if (nonce.empty() || nonce != pending.nonce)
        return {};
    const long long begin = rtc::wallMs() / 1000;
    pending.end = begin + validity.count();
    const String lines = "ID=" + account.identities.front().id + "\r\nBegin=" + String(begin) +
                         "\r\nEnd=" + String(pending.end) + "\r\nSignature=" + makeSecret() + "\r\n";
    return pending.code = rtc::encodeBase64(lines.view());
}

Server makeUserEntry(const Handle<CloudState>& state) {
    return makeHandle<Entry>(state);
}

} // namespace peers
