#include "app/shell/meeting/CurrentMeeting.h"

#include "app/data/ModelCenter.h"
#include "app/data/Room.h"
#include "app/ui/overlays/Alert.h"
#include "app/ui/screens/Window.h"

namespace mirovo {

CurrentMeeting& CurrentMeeting::shared() {
    // Never destroyed, like the ModelCenter.
    static auto* meeting = new CurrentMeeting;
    return *meeting;
}

std::shared_ptr<RoomService> CurrentMeeting::currentService(Role role) const {
    return role == _role ? _service : nullptr;
}

bool CurrentMeeting::hasRecord(const route::Meeting& meeting) const {
    return _service && _record.currentRoom == meeting.currentRoom;
}

void CurrentMeeting::enter(route::Meeting record, Role role, std::shared_ptr<RoomService> service) {
    _record = std::move(record);
    _role = role;
    _service = std::move(service);
    _hasArrived = false;
}

void CurrentMeeting::arrive() {
    _hasArrived = true;
    if (std::exchange(_lastOrderId, _record.orderId) != _record.orderId)
        _arriving.send();
}

void CurrentMeeting::minimise() {
    ModelCenter& center = ModelCenter::sharedCenter();
    center.currentSellerId = _record.sellerId;
    center.currentOrderId = _record.orderId;
    center.currentScheduleId = _record.scheduleId;
    center.currentRoom = _record.currentRoom;
    center.conferenceProgressSignal.send(ConferenceProgress::Minimised);
    _service->statusNotice().subscribe(_notices, [this](const QString& text) { _status = text; });
    _service->lossNotice().subscribe(_notices, [](const QString& text) { Alert::show("温馨提示", text, "好的"); });
    // A list of meetings under the bar still offers the way into the room.
    const auto tellAndRefresh = [](const QString& text) {
        Alert::ask({"温馨提示", text, "好的"}).start([] { ModelCenter::sharedCenter().refreshList.execute(); });
    };
    _service->endNotice().first().onValue(tellAndRefresh).subscribe(_notices, [this] { leave(); });
}

void CurrentMeeting::bringBack() {
    keyWindow().present(roomScreenFor(_record, _role == Role::Seller));
    endMinimised();
}

void CurrentMeeting::leave() {
    endMinimised();
    if (_isLeaving())
        return;
    _isLeaving = true;
    _leaving.send();
    const auto exit = _service ? _service->exitRoom() : Signal<Unit>::empty();
    exit.finally([this, service = _service] {
            // This may have been called from inside the service, which has just told of the meeting's end.
            MainQueue::post([service] {});
            if (_service == service)
                _service = nullptr;
            _isLeaving = false;
        })
        .start();
}

void CurrentMeeting::drop() {
    endMinimised();
    _service = nullptr;
}

Signal<Unit> CurrentMeeting::whenLeft() const {
    return _isLeaving.signal().filter([](bool isLeaving) { return !isLeaving; }).first().toUnit();
}

void CurrentMeeting::endMinimised() {
    _notices.clear();
    ModelCenter& center = ModelCenter::sharedCenter();
    center.currentSellerId = QString();
    center.currentOrderId = QString();
    center.currentScheduleId = QString();
    center.currentRoom = nullptr;
}

} // namespace mirovo
