#pragma once

#include "app/base/Combine.h"
#include "app/data/ModelCenter.h"

namespace mirovo {

/// Sends now, for every new login or its end, and whenever an answer of the service has changed one of these fields of
/// the logged-in user: `changesOfLoginUser(&User::nickName, &User::avatar)`.
template <class... Fields>
Signal<Unit> changesOfLoginUser(Fields... fields) {
    const ModelCenter& center = ModelCenter::sharedCenter();
    return merge(center.followLoginUser().toUnit(), center.followLoginUser(fields).distinct().toUnit()...);
}

} // namespace mirovo
