#include "app/data/StoredLogin.h"

#include "app/base/SecretStore.h"
#include "app/base/UserDefaults.h"
#include "app/data/User.h"

namespace mirovo {

namespace {

constexpr auto UserIdKey = "defaultUserId";
constexpr auto TokenKey = "defaultToken";

} // namespace

bool StoredLogin::exists() {
    return UserDefaults::contains(UserIdKey);
}

Ref<User> StoredLogin::load() {
    if (!exists())
        return nullptr;
    auto user = std::make_shared<User>();
    user->userId = UserDefaults::value(UserIdKey).toString();
    user->token = SecretStore::value(TokenKey);
    return user;
}

void StoredLogin::save(const User& user) {
    SecretStore::setValue(TokenKey, user.token());
    UserDefaults::setValue(UserIdKey, user.userId());
}

void StoredLogin::clear() {
    UserDefaults::remove(UserIdKey);
    SecretStore::remove(TokenKey);
}

} // namespace mirovo
