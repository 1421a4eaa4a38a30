#include "app/rooms/screens/PreviewControls.h"

namespace mirovo {

void PreviewControls::show(const Ref<RoomMember>& myself, const Ref<RoomMember>& other) {
    if (myself) {
        _cameraRenderView->setAvatarWithUrl(myself->iconUrl);
        myself->startRender(_cameraRenderView);
    }
    if (other) {
        _backgroundView->setAvatarWithUrl(other->iconUrl);
        _avatarImage->setImageWithUrl(other->iconUrl, "item_avatar_default");
        _nameLabel->setText(other->username);
        other->startRender(_backgroundView);
    }
}

void PreviewControls::setPreviewVisible(bool visible) {
    _cameraView->setVisible(visible);
    _cameraOnBtn->setVisible(!visible);
}

void PreviewControls::switchMode() {
    _isPowerSave = !_isPowerSave;
    _modeBtn->setImage(imageNamed(_isPowerSave ? "icn_tv_play" : "icn_tv_power_saving"));
    _modeLabel->setText(_isPowerSave ? "正常模式" : "省电模式");
    _backgroundView->setVisible(!_isPowerSave);
    _avatarView->setVisible(_isPowerSave);
}

} // namespace mirovo
