#include "app/rooms/services/MeetingEnd.h"

#include "app/base/Subject.h"
#include "app/shell/routes/Slots.h"
#include "app/ui/overlays/Alert.h"

namespace mirovo {

namespace {

constexpr MainQueue::Duration FirstWait = 5s;
constexpr MainQueue::Duration LongestWait = 5min;

/// Sends the time slot's id.
Subject<QString>& withdrawals() {
    // Never destroyed, like the ModelCenter.
    static auto* subject = new Subject<QString>;
    return *subject;
}

/// `wait` is the time until the next try.
void tryToRecord(const Ref<Room>& room, MainQueue::Duration wait) {
    const QString slotId = room->timeInfo()->scheduleId();
    const auto withdrawn = withdrawals().filter([slotId](const QString& id) { return id == slotId; });
    const auto tryLater = [room, wait, withdrawn] {
        MainQueue::interval(wait).first().takeUntil(withdrawn).start(
            [room, wait] { tryToRecord(room, std::min(2 * wait, LongestWait)); });
    };
    const auto tellOnce = [wait] {
        if (wait == FirstWait)
            Alert::show("温馨提示", "操作出错", "好的");
    };
    const auto fail = [tellOnce, tryLater] {
        tellOnce();
        tryLater();
    };
    if (!isLoginUser(room->user()->userId()))
        return fail();
    // It ends without a value when the login has expired.
    room->closeLive(slotId)
        .onEmpty(fail)
        .onError([tellOnce, fail](const Error& error) { error.isRefusal() ? tellOnce() : fail(); })
        .takeUntil(withdrawn)
        .start();
}

} // namespace

void recordEnd(const Ref<Room>& room) {
    tryToRecord(room, FirstWait);
}

void withdrawEnd(const Ref<Room>& room) {
    withdrawals().send(room->timeInfo()->scheduleId());
}

} // namespace mirovo
