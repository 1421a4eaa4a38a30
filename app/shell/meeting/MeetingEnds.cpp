#include "app/shell/meeting/MeetingEnds.h"

#include "app/base/Combine.h"
#include "app/shell/routes/Slots.h"
#include "app/ui/overlays/Alert.h"

namespace mirovo {

namespace {

constexpr MainQueue::Duration FirstWait = 5s;
constexpr MainQueue::Duration LongestWait = 5min;
constexpr MainQueue::Duration LongestPatience = 5s;

} // namespace

MeetingEnds& MeetingEnds::shared() {
    // Never destroyed, like the ModelCenter.
    static auto* ends = new MeetingEnds;
    return *ends;
}

MeetingEnds::MeetingEnds() {
    ModelCenter::sharedCenter().followLoginUser().skip(1).subscribe(_bag, [this] { sendAll(); });
}

void MeetingEnds::record(const Ref<Room>& room) {
    const SlotId id = room->timeInfo()->scheduleId();
    End& end = _ends.insert_or_assign(id, End{room, FirstWait}).first->second;
    if (requireLogin())
        send(id, end);
}

Signal<Unit> MeetingEnds::holdDuring(const SlotId& id, const Signal<Unit>& entry) {
    return Signal<Unit>([this, id, entry](const Sink<Unit>& sink) {
        const auto found = _ends.find(id);
        if (found == _ends.end())
            return entry.feed(sink);
        found->second.isHeld = true;
        sink.onDispose([this, id] { release(id); });
        whenAnswered().flatMap([entry] { return entry; }).feed(sink);
    });
}

void MeetingEnds::release(const SlotId& id) {
    const auto found = _ends.find(id);
    if (found != _ends.end() && std::exchange(found->second.isHeld, false))
        send(id, found->second);
}

Signal<Unit> MeetingEnds::tryOnceMore() {
    return Signal<Unit>::defer([this] {
        // The login takes an entry with it.
        for (auto& [id, end] : _ends)
            end.isHeld = false;
        sendAll();
        return whenAnswered();
    });
}

Signal<Unit> MeetingEnds::whenAnswered() const {
    const auto answered = _requests.signal().filter([](int count) { return count == 0; });
    return merge(answered.toUnit(), MainQueue::interval(LongestPatience).toUnit()).first();
}

void MeetingEnds::sendAll() {
    // One that is refused at once leaves the table.
    for (auto next = _ends.begin(); next != _ends.end();) {
        auto& [id, end] = *next++;
        send(id, end);
    }
}

void MeetingEnds::send(const SlotId& id, End& end) {
    if (end.isHeld)
        return;
    end.work->clear();
    if (!isLoginUser(end.room->user()->accountId()))
        return;
    const Signal<bool> request([this, call = end.room->closeLive(id)](const Sink<bool>& sink) {
        _requests = _requests() + 1;
        sink.onDispose([this] { _requests = _requests() - 1; });
        call.feed(sink);
    });
    // One that is given up for the next may have been heard all the same.
    const bool mayBeRecorded = std::exchange(end.mayBeRecorded, true);
    // An expired login brings no value. The app has asked the user to sign in, which sends this again.
    request.onEmpty([this, id, mayBeRecorded] { _ends.at(id).mayBeRecorded = mayBeRecorded; })
        .subscribe(
            *end.work, [this, id] { withdraw(id); },
            [this, id, mayBeRecorded](const Error& error) { onFailure(id, error, mayBeRecorded); });
}

void MeetingEnds::onFailure(const SlotId& id, const Error& error, bool mayHaveBeenRecorded) {
    End& end = _ends.at(id);
    // The service refuses an end that it has recorded. Where it didn't answer at all, it may only be restarting.
    const bool isNews = error.isRefusal() ? !mayHaveBeenRecorded : end.wait > FirstWait;
    if (isNews && !end.isTold && isLoginUser(end.room->user()->accountId())) {
        end.isTold = true;
        Alert::show("温馨提示", "操作出错", "好的");
    }
    if (error.isRefusal())
        return withdraw(id);
    end.mayBeRecorded = mayHaveBeenRecorded || error.hasUnknownOutcome();
    MainQueue::after(*end.work, end.wait, [this, id] { send(id, _ends.at(id)); });
    end.wait = std::min(2 * end.wait, LongestWait);
}

} // namespace mirovo
