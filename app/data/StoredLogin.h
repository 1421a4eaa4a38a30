#pragma once

#include "app/base/Model.h"

namespace mirovo {

class User;

/// The login that outlives the process: the user's id in the defaults, the token in the secret store.
class StoredLogin {
public:
    static bool exists();
    /// A new user with nothing but the stored id and token; null when there is no stored login.
    static Ref<User> load();
    static void save(const User& user);
    static void clear();
};

} // namespace mirovo
