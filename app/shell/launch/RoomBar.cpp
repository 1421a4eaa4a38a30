#include "app/shell/launch/RoomBar.h"

#include "app/data/Room.h"
#include "app/shell/platform/RoomService.h"
#include "app/shell/routes/Routes.h"
#include "app/ui/containers/TabBar.h"
#include "app/ui/overlays/Question.h"
#include "app/ui/screens/Window.h"

#include <QVBoxLayout>

namespace mirovo {

namespace {

using Role = RoomService::Role;

Role currentRole() {
    const ModelCenter& center = ModelCenter::sharedCenter();
    // A logout, or an expired login, comes ahead of the room's end.
    const bool isHost = center.loginUser() ? center.loginUser()->userId() == center.currentSellerId()
                                           : RoomService::currentService(Role::Seller) != nullptr;
    return isHost ? Role::Seller : Role::Buyer;
}

void presentCurrentRoom() {
    const ModelCenter& center = ModelCenter::sharedCenter();
    const route::Meeting meeting{center.currentSellerId(), center.currentOrderId(), center.currentScheduleId(),
                                 center.currentRoom()};
    keyWindow().present(roomScreenFor(meeting, currentRole() == Role::Seller));
}

void forgetCurrentRoom() {
    ModelCenter& center = ModelCenter::sharedCenter();
    center.currentSellerId = QString();
    center.currentOrderId = QString();
    center.currentScheduleId = QString();
    center.currentRoom = nullptr;
}

} // namespace

void RoomBar::follow(ConferenceProgress progress) {
    if (!_stickerView)
        install();
    const Ref<Room> room = ModelCenter::sharedCenter().currentRoom();
    _stickerView->setVisible(room && progress == ConferenceProgress::Minimised);
    if (!room)
        return;
    if (progress == ConferenceProgress::Minimised)
        return _stickerView->setRoom(*room);

    if (progress == ConferenceProgress::Leave)
        RoomService::leave(currentRole());
    else
        presentCurrentRoom();
    forgetCurrentRoom();
}

void RoomBar::install() {
    _stickerView = loadFromNibFile<StickerView>();
    auto* column = new QVBoxLayout(&keyWindow());
    column->setSizeConstraint(QLayout::SetNoConstraint);
    column->setContentsMargins(0, 0, 0, TabBar::BarHeight);
    column->addWidget(_stickerView.get(), 0, Qt::AlignBottom);
    _stickerView->stackUnder(Question::current());
}

} // namespace mirovo
