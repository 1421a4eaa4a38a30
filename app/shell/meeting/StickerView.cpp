#include "app/shell/meeting/StickerView.h"

#include "app/data/ModelCenter.h"
#include "app/data/Room.h"

#include <QLoggingCategory>

namespace mirovo {

namespace {

Q_LOGGING_CATEGORY(log, "mirovo.rooms", QtWarningMsg)

} // namespace

MIROVO_REGISTER(StickerView);

StickerView::StickerView() {
    action("doEnterRoomAction:", [] {
        ModelCenter::sharedCenter().conferenceProgressSignal.send(ConferenceProgress::Reenter);
        qCInfo(log, "doEnterRoomAction");
    });
    action("doQuitAction:", [] {
        qCInfo(log, "doQuitAction");
        ModelCenter::sharedCenter().conferenceProgressSignal.send(ConferenceProgress::Leave);
    });
}

void StickerView::setRoom(const Room& room) {
    const Ref<User>& host = room.user();
    _titleLabel->setText(room.title());
    _nameLabel->setText(host ? host->name() : QString());
    _avatarImage->setImageWithUrl(host ? host->avatar() : QString(), "item_avatar_default");
}

void StickerView::setStatus(const QString& status) {
    _statusLabel->setText(status);
    _statusLabel->setVisible(!status.isEmpty());
}

} // namespace mirovo
