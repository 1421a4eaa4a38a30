#include "Common/Random.h"
#include "peers/cloud/services/Services.h"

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
        const auto named = std::find_if(given.begin(), given.end(), [](const auto& i) { return i.type == UserName; });
        userName = named != given.end() ? named->id
                                        : identities.emplace_back(rtc::User::Relation{UserName, createRandId()}).id;

        CloudAccount* account = state().createAccount(identities, password);
        if (!account)
            throw Exception("normal-error:username_exist");
        account->properties = properties;
        privateId = account->userId;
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
};

} // namespace

Server makeUserEntry(const Handle<CloudState>& state) {
    return makeHandle<Entry>(state);
}

} // namespace peers
