#include "tests/app/support/service/LoopbackService.h"

#include "app/base/MainQueue.h"
#include "app/base/Settings.h"
#include "app/data/ModelCenter.h"
#include "app/data/ServiceClock.h"
#include "app/data/api/XKNetworkManager.h"
#include "tests/app/support/Await.h"

namespace support {

using namespace mirovo;

LoopbackService::LoopbackService(peers::Manner manner)
    : ApiServer({.manner = manner}), isForeign(manner == peers::Manner::Foreign) {
    XKNetworkManager::sharedInstance().setBaseUrl(baseUrl());
    for (const char* setting : {Settings::SocialClientsUrl, Settings::WeChatApiUrl})
        qputenv(Settings::environmentName(setting), socialUrl().toEncoded());
    ModelCenter::sharedCenter().setLoginUser(nullptr);
}

LoopbackService::~LoopbackService() {
    ModelCenter::sharedCenter().setLoginUser(nullptr);
    XKNetworkManager::sharedInstance().setBaseUrl({});
    ServiceClock::follow(MainQueue::now(), MainQueue::now());
}

Ref<User> LoopbackService::actAs(const peers::sample::Account& account) {
    const auto user = std::make_shared<User>();
    user->userId = account.id;
    user->token = issueToken(account);
    ModelCenter::sharedCenter().setLoginUser(user);
    return valueOf(user->myInfo());
}

Ref<User> LoopbackService::signIn(const peers::sample::Account& account) {
    const auto user = valueOf(User::loginWithUsername(account.telephone, account.password, {}));
    return isForeign ? valueOf(user->userInfo()) : user;
}

void LoopbackService::login(const QString& username, const QString& password) {
    stackCalls.append("login " + username + ' ' + password);
}

void LoopbackService::logout() {
    stackCalls.append("logout");
}

} // namespace support
