#include "app/shell/routes/Slots.h"

#include "app/base/Combine.h"
#include "app/data/Topic.h"
#include "app/ui/containers/NavigationController.h"
#include "app/ui/overlays/Alert.h"
#include "app/ui/screens/Window.h"

namespace mirovo {

namespace {

bool isNoId(const QString& id) {
    return id.isEmpty() || id == "0";
}

} // namespace

bool requireLogin(ViewController& screen) {
    if (ModelCenter::sharedCenter().loginUser())
        return true;
    ModelCenter::sharedCenter().needLoginSignal.send(&screen);
    return false;
}

bool requireLogin() {
    return requireLogin(*keyWindow().visibleViewController());
}

bool isLoginUser(const QString& userId) {
    const Ref<User>& user = ModelCenter::sharedCenter().loginUser();
    return user && user->userId() == userId;
}

void refreshAfterRefusal(const Error& error) {
    if (error.isRefusal())
        ModelCenter::sharedCenter().refreshList.execute();
}

void refreshAfterFailedChange(const Error& error) {
    if (error.isRefusal() || error.hasUnknownOutcome())
        ModelCenter::sharedCenter().refreshList.execute();
}

Handler<Error> reportChange(const QString& deed, const QString& whereToLook) {
    return [deed, whereToLook](const Error& error) {
        if (error.hasUnknownOutcome())
            Alert::show(deed + "结果未知", error.displayText() + "，请先查看" + whereToLook, "好的");
        else
            Alert::show(deed + "失败", error, "确认");
        refreshAfterFailedChange(error);
    };
}

Signal<Unit> loginChanges() {
    // While the user is asked to sign in again, `loginSignal` is silent.
    const ModelCenter& center = ModelCenter::sharedCenter();
    const auto ends = center.followLoginUser().skip(1).filter([](const Ref<User>& user) { return !user; });
    return merge(center.loginSignal.toUnit(), ends.toUnit());
}

void leaveWithUser(ViewController& screen, std::function<bool()> isPrivate) {
    const auto isSomebody = [](const QString& id) { return !id.isEmpty(); };
    const auto users = ModelCenter::sharedCenter().followLoginUser(&User::userId).filter(isSomebody);
    users.distinct().skip(1).subscribe(screen.bag(), [&screen, isPrivate = std::move(isPrivate)] {
        if (NavigationController* navigation = screen.navigationController(); navigation && isPrivate())
            navigation->popToRootViewController(false);
    });
}

Ref<Topic> topicWithId(const QString& topicId) {
    const auto topic = std::make_shared<Topic>();
    topic->topicId = topicId;
    return topic;
}

bool isGone(const route::UserPage& page) {
    return isNoId(page.userId);
}

bool isGone(const route::TopicDetail& page) {
    return isNoId(page.topic->topicId());
}

} // namespace mirovo
