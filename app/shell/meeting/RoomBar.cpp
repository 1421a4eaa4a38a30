#include "app/shell/meeting/RoomBar.h"

#include "app/base/Combine.h"
#include "app/data/Room.h"
#include "app/shell/meeting/CurrentMeeting.h"
#include "app/ui/containers/TabBar.h"
#include "app/ui/overlays/Question.h"
#include "app/ui/screens/Window.h"

#include <QVBoxLayout>

namespace mirovo {

void RoomBar::follow(ConferenceProgress progress) {
    if (!_stickerView)
        install();
    const Ref<Room>& room = ModelCenter::sharedCenter().currentRoom();
    if (!room)
        return;
    if (progress == ConferenceProgress::Minimised)
        _stickerView->setRoom(*room);
    else if (progress == ConferenceProgress::Leave)
        CurrentMeeting::shared().leave();
    else
        CurrentMeeting::shared().bringBack();
}

void RoomBar::install() {
    _stickerView = loadFromNibFile<StickerView>();
    auto* column = new QVBoxLayout(&keyWindow());
    column->setSizeConstraint(QLayout::SetNoConstraint);
    column->setContentsMargins(0, 0, 0, TabBar::BarHeight);
    column->addWidget(_stickerView.get(), 0, Qt::AlignBottom);
    _stickerView->stackUnder(Question::current());
    CurrentMeeting::shared().statusNotice().subscribe(_bag,
                                                      [this](const QString& text) { _stickerView->setStatus(text); });
    merge(ModelCenter::sharedCenter().currentRoom.signal().toUnit(), keyWindow().presentedChanges())
        .subscribe(_bag, [this] { update(); });
}

void RoomBar::update() {
    const bool isMinimised = ModelCenter::sharedCenter().currentRoom() != nullptr;
    const bool isCovered = keyWindow().presentedViewController() != nullptr;
    _stickerView->setVisible(isMinimised && !isCovered);
    // The pages under a presented screen keep their size, or a list at its end would stand elsewhere afterwards.
    if (!isCovered)
        keyWindow().setBottomInset(isMinimised ? TabBar::BarHeight + _stickerView->minimumHeight() : 0);
}

} // namespace mirovo
