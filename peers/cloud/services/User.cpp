#include "peers/cloud/services/Services.h"

using namespace Common;

namespace peers {
namespace {

class OwnAccount final : public CloudService<rtc::User::UserServer> {
public:
    using CloudService::CloudService;

    bool getRelations(const Call& call, rtc::User::RelationEntryVec& relations) override {
        for (const rtc::User::Relation& identity : account(call).identities)
            relations.push_back({identity.type, identity.id, true});
        return true;
    }

    bool resetPwd(const Call& call, const String& oldPassword, const String& newPassword) override {
        if (oldPassword != account(call).password)
            throw Exception("pwd-error");
        account(call).password = newPassword;
        return true;
    }

    bool setUserProps(const Call& call, const StrStrMap& properties) override {
        for (const auto& [name, value] : properties)
            account(call).properties[name] = value;
        return true;
    }

    bool getUserProps(const Call& call, const StrVec& names, StrStrMap& properties) override {
        properties = account(call).properties;
        std::erase_if(properties,
                      [&](const auto& entry) { return !std::count(names.begin(), names.end(), entry.first); });
        return true;
    }

    bool getUserPropsPrefix(const Call& call, const String& prefix, StrStrMap& properties) override {
        properties = withPrefix(account(call).properties, prefix);
        return true;
    }

private:
    CloudAccount& account(const Call& call) const { return state().loginOf(call).account; }
};

} // namespace

Server makeUser(const Handle<CloudState>& state) {
    return makeHandle<OwnAccount>(state);
}

} // namespace peers
