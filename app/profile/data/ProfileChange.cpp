#include "app/profile/data/ProfileChange.h"

#include "app/data/ModelCenter.h"
#include "app/ui/overlays/Alert.h"

namespace mirovo {

Signal<Ref<User>> ProfileChange::save() const {
    const Ref<User>& user = ModelCenter::sharedCenter().loginUser();
    if (!user)
        return Signal<Ref<User>>::empty();
    return user->updateInfoWithNickName(nickName, aboutMe, sexType, cityId, businessId, idInfo)
        .onError(Alert::reporter("获取数据出错", "好的"));
}

} // namespace mirovo
