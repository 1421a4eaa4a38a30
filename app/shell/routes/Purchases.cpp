#include "app/shell/routes/Purchases.h"

#include "app/data/Room.h"
#include "app/shell/meeting/CurrentMeeting.h"
#include "app/shell/meeting/MeetingEnds.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/rows/ItemCell.h"

namespace mirovo {

namespace {

bool isTimeUsedUp(const Schedule& timing) {
    return timing.duration().isSet() && timing.actionDuration().toDouble() >= timing.duration().toDouble() * 60;
}

/// Empty when the meeting can go on.
QString whyOver(const Schedule& timing) {
    if (isTimeUsedUp(timing))
        return "交流时间已用完，感谢您的参与";
    if (timing.isPausedTooLong())
        return "暂停已超过15分钟，交流已结束";
    return {};
}

void presentRoom(ViewController& screen, const route::Meeting& meeting) {
    const bool isHost = isLoginUser(meeting.sellerId);
    const Schedule& timing = orEmpty(meeting.currentRoom->timeInfo());
    // The app may have died before the end was recorded.
    if (isHost && isTimeUsedUp(timing))
        MeetingEnds::shared().record(meeting.currentRoom);
    if (const QString reason = whyOver(timing); !reason.isEmpty())
        return Alert::show("温馨提示", reason, "好的");
    screen.presentViewController(roomScreenFor(meeting, isHost));
}

} // namespace

void orderAndPay(ViewController& screen, const Signal<Ref<Order>>& placing) {
    if (requireLogin(screen))
        screen.submit(placing.onError(Alert::reporter("下单失败")).onError(&refreshAfterRefusal),
                      [&screen](const Ref<Order>& order) { open(screen, route::Payment{order}); });
}

void enterRoom(ViewController& screen, const QString& orderId, const QString& scheduleId, const QDateTime& start) {
    ModelCenter& center = ModelCenter::sharedCenter();
    if (center.currentRoom() && center.currentScheduleId() == scheduleId)
        return center.conferenceProgressSignal.send(ConferenceProgress::Reenter);
    // The screen of another room would end that meeting without a question.
    if (center.currentRoom())
        return Alert::show("温馨提示", "您还在另一个聊天室中，请先退出", "好的");

    const auto fetchRoom = [orderId] {
        return Room::roomInfo(orderId).onError(Alert::reporter("无法进入聊天室")).onError(&refreshAfterRefusal);
    };
    // The meeting before is left first, and another user may sign in until then.
    const auto entering = center.whileLoginLasts(CurrentMeeting::shared().whenLeft().flatMap(fetchRoom));
    screen.submit(entering, [&screen, orderId, scheduleId, start](const Ref<Room>& room) {
        if (screen.appearance() == Appearance::Visible)
            presentRoom(screen, {orEmpty(room->user()).accountId(), orderId, scheduleId, room, start});
    });
}

} // namespace mirovo
