#include "app/rooms/screens/PreviewControls.h"

namespace mirovo {

void PreviewControls::show(const BaseRoomService& service, const Ref<RoomMember>& other) {
    if (const Ref<RoomMember> myself = service.myself()) {
        _cameraRenderView->setAvatarWithUrl(myself->iconUrl);
        myself->startRender(_cameraRenderView);
    }
    if (other) {
        _backgroundView->setAvatarWithUrl(other->iconUrl);
        _avatarImage->setImageWithUrl(other->iconUrl, "item_avatar_default");
        _nameLabel->setText(other->username);
        other->startRender(_backgroundView);
    }
    service.isPreviewHidden.signal().subscribe(_bag, [this](bool isHidden) { displayPreview(isHidden); });
    service.isPowerSaving.signal().subscribe(_bag, [this](bool isPowerSaving) { displayMode(isPowerSaving); });
}

void PreviewControls::displayPreview(bool isHidden) {
    _cameraView->setVisible(!isHidden);
    _cameraOnBtn->setVisible(isHidden);
}

void PreviewControls::displayMode(bool isPowerSaving) {
    _modeBtn->setImage(imageNamed(isPowerSaving ? "icn_tv_play" : "icn_tv_power_saving"));
    _modeLabel->setText(isPowerSaving ? "正常模式" : "省电模式");
    _backgroundView->setVisible(!isPowerSaving);
    _avatarView->setVisible(isPowerSaving);
}

} // namespace mirovo
