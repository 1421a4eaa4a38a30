#include "app/data/ModelCenter.h"

#include "app/data/User.h"
#include "app/data/api/XKNetworkManager.h"

namespace mirovo {

ModelCenter& ModelCenter::sharedCenter() {
    // Never destroyed: what its subscribers hold must not outlive the Qt application only to be released after it.
    static auto* center = new ModelCenter;
    return *center;
}

void ModelCenter::setLoginUser(Ref<User> user) {
    // The client first: those who follow the user may send requests at once.
    XKNetworkManager::sharedInstance().setCredentials(
        user ? XKNetworkManager::Credentials{user->userId(), user->token()} : XKNetworkManager::Credentials());
    _loginUser = std::move(user);
}

} // namespace mirovo
