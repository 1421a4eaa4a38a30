#include "app/shell/routes/Slots.h"

#include "app/base/Combine.h"
#include "app/data/Topic.h"
#include "app/ui/containers/NavigationController.h"
#include "app/ui/screens/Window.h"

namespace mirovo {

void letRowsOpenUserPages(ViewController& screen) {
    fillWhileShown(screen, ModelCenter::sharedCenter().headImageCommand, [&screen](const std::any& person) {
        const auto* user = std::any_cast<Ref<User>>(&person);
        open(screen, route::UserPage{user ? (*user)->personId() : std::any_cast<QString>(person)});
    });
}

void letRowsOpenTopics(ViewController& screen) {
    fillWhileShown(screen, ModelCenter::sharedCenter().messageTopicCommand, [&screen](const std::any& input) {
        // A row's topic describes one meeting, which the page's own load would overwrite.
        if (const auto topic = std::any_cast<Ref<Topic>>(input))
            open(screen, route::TopicDetail{topicWithId(topic->topicId())});
    });
}

void letRowsOpenTopicCounts(ViewController& screen) {
    ModelCenter& center = ModelCenter::sharedCenter();
    fillWhileShown(screen, center.topicSeenCommand,
                   [&screen](const QString& topicId) { open(screen, route::TopicGuests{topicId}); });
    fillWhileShown(screen, center.topicCommentCommand,
                   [&screen](const QString& topicId) { open(screen, route::TopicComments{topicId}); });
}

void letRowsProposeTimes(ViewController& screen) {
    fillWhileShown(screen, ModelCenter::sharedCenter().bookingSeeCommand, [&screen](const QString& sellerId) {
        if (requireLogin(screen))
            open(screen, route::ProposeTime{sellerId});
    });
}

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

Signal<Unit> loginChanges() {
    // While the user is asked to sign in again, `loginSignal` is silent.
    const ModelCenter& center = ModelCenter::sharedCenter();
    const auto ends = center.followLoginUser().skip(1).filter([](const Ref<User>& user) { return !user; });
    return merge(center.loginSignal.toUnit(), ends.toUnit());
}

void leaveWithUser(ViewController& screen) {
    const auto isSomebody = [](const QString& id) { return !id.isEmpty(); };
    const auto users = ModelCenter::sharedCenter().followLoginUser(&User::userId).filter(isSomebody);
    users.distinct().skip(1).subscribe(screen.bag(), [&screen] {
        if (NavigationController* navigation = screen.navigationController())
            navigation->popToRootViewController(false);
    });
}

Ref<Topic> topicWithId(const QString& topicId) {
    const auto topic = std::make_shared<Topic>();
    topic->topicId = topicId;
    return topic;
}

} // namespace mirovo
