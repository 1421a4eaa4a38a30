#include "app/shell/routes/Purchases.h"

#include "app/data/Room.h"
#include "app/data/ServiceClock.h"
#include "app/shell/meeting/CurrentMeeting.h"
#include "app/shell/meeting/MeetingEnds.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/text/DateUtil.h"

namespace mirovo {

namespace {

bool isTimeUsedUp(const Room& room) {
    const Schedule& timing = orEmpty(room.timeInfo());
    return timing.actionDuration().toInt64() >= timing.bookedSeconds();
}

/// Empty when the meeting can go on.
QString whyOver(const Room& room) {
    if (isTimeUsedUp(room))
        return "交流时间已用完，感谢您的参与";
    if (room.pausedSeconds() >= Schedule::LongestPause)
        return "暂停已超过15分钟，交流已结束";
    return {};
}

void presentRoom(ViewController& screen, const route::Meeting& meeting) {
    const bool isHost = isLoginUser(meeting.sellerId);
    // The app may have died before the end was recorded.
    if (isHost && isTimeUsedUp(*meeting.currentRoom))
        MeetingEnds::shared().record(meeting.currentRoom);
    if (const QString reason = whyOver(*meeting.currentRoom); !reason.isEmpty())
        return Alert::show("温馨提示", reason, "好的");
    screen.presentViewController(roomScreenFor(meeting, isHost));
}

void fetchAndEnter(ViewController& screen, const QString& orderId, const QString& scheduleId) {
    const auto fetchRoom = [orderId] {
        return Room::roomInfo(orderId).onError(Alert::reporter("无法进入聊天室")).onError(&refreshAfterRefusal);
    };
    // The meeting before is left first, and another user may sign in until then.
    const auto entering =
        ModelCenter::sharedCenter().whileLoginLasts(CurrentMeeting::shared().whenLeft().flatMap(fetchRoom));
    screen.submit(entering, [&screen, orderId, scheduleId](const Ref<Room>& room) {
        const QString slotId = scheduleId.isEmpty() ? orEmpty(room->timeInfo()).scheduleId() : scheduleId;
        if (screen.appearance() == Appearance::Visible)
            presentRoom(screen, {orEmpty(room->user()).accountId(), orderId, slotId, room});
    });
}

} // namespace

void orderAndPay(ViewController& screen, const Signal<Ref<Order>>& placing) {
    if (requireLogin(screen))
        screen.submit(placing.onError(Alert::reporter("下单失败")).onError(&refreshAfterRefusal),
                      [&screen](const Ref<Order>& order) { open(screen, route::Payment{order}); });
}

void enterRoom(ViewController& screen, const QString& orderId, const QString& scheduleId, const QDateTime& start) {
    ModelCenter& center = ModelCenter::sharedCenter();
    // An order may leave out its time slot.
    const bool isCurrent =
        scheduleId.isEmpty() ? center.currentOrderId() == orderId : center.currentScheduleId() == scheduleId;
    if (center.currentRoom() && isCurrent)
        return center.conferenceProgressSignal.send(ConferenceProgress::Reenter);
    // The screen of another room would end that meeting without a question.
    if (center.currentRoom())
        return Alert::show("温馨提示", "您还在另一个聊天室中，请先退出", "好的");

    const std::chrono::seconds untilStart(start.isValid() ? ServiceClock::now().secsTo(start) : 0);
    if (std::chrono::abs(untilStart) <= 1h)
        return fetchAndEnter(screen, orderId, scheduleId);
    const QString time = DateUtil::stringWithDate(start, "MM-dd HH:mm");
    Alert::confirm("温馨提示", QString("本次交流约在%1，确定现在进入聊天室吗？").arg(time), "取消", "确定")
        .subscribe(screen.bag(), [&screen, orderId, scheduleId] { fetchAndEnter(screen, orderId, scheduleId); });
}

} // namespace mirovo
