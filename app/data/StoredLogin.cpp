#include "app/data/StoredLogin.h"

#include "app/base/SecretStore.h"
#include "app/base/UserDefaults.h"
#include "app/data/User.h"

namespace mirovo {

namespace {

constexpr auto userIdKey = "defaultUserId";
constexpr auto tokenKey = "defaultToken";

} // namespace

bool StoredLogin::exists() {
    return UserDefaults::contains(userIdKey);
}

Ref<User> StoredLogin::load() {
    if (!exists())
        return nullptr;
    auto user = std::make_shared<User>();
    user->userId = UserDefaults::value(userIdKey).toString();
    user->token = SecretStore::value(tokenKey);
    return user;
}

void StoredLogin::save(const User& user) {
    SecretStore::setValue(tokenKey, user.token());
    UserDefaults::setValue(userIdKey, user.userId());
}

void StoredLogin::clear() {
    UserDefaults::remove(userIdKey);
    SecretStore::remove(tokenKey);
}

} // namespace mirovo
