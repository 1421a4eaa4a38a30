#include "app/shell/launch/StickerView.h"

#include "app/data/ModelCenter.h"
#include "app/data/Room.h"

namespace mirovo {

MIROVO_REGISTER(StickerView);

StickerView::StickerView() {
    const auto sends = [](ConferenceProgress progress) {
        return [progress] { ModelCenter::sharedCenter().conferenceProgressSignal.send(progress); };
    };
    action("doEnterRoomAction:", sends(ConferenceProgress::Reenter));
    action("doQuitAction:", sends(ConferenceProgress::Leave));
}

void StickerView::setRoom(const Room& room) {
    const Ref<User>& host = room.user();
    _titleLabel->setText(room.title());
    _nameLabel->setText(host ? host->name() : QString());
    _avatarImage->setImageWithUrl(host ? host->avatar() : QString(), "item_avatar_default");
}

} // namespace mirovo
