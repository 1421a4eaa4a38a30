#pragma once

#include "app/data/User.h"

namespace mirovo {

/// A change to the logged-in user's profile; what is left empty stays as it is.
struct ProfileChange {
    QString nickName = {};
    QString aboutMe = {};
    int sexType = User::SexUnchanged;
    QString cityId = {};
    QString businessId = {};
    QString idInfo = {};

    /// Sends it, and shows a refusal in an alert. Without a login it asks for that, and ends without a value.
    Signal<Ref<User>> save() const;
};

} // namespace mirovo
