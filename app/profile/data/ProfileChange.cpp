#include "app/profile/data/ProfileChange.h"

#include "app/shell/routes/Slots.h"
#include "app/ui/overlays/Alert.h"

namespace mirovo {

Signal<Ref<User>> ProfileChange::save() const {
    if (!requireLogin())
        return Signal<Ref<User>>::empty();
    return ModelCenter::sharedCenter()
        .loginUser()
        ->updateInfoWithNickName(nickName, aboutMe, sexType, cityId, businessId, idInfo)
        .onError(Alert::reporter("获取数据出错", "好的"));
}

} // namespace mirovo
