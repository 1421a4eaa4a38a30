#pragma once

#include "app/rooms/conference/VideoView.h"
#include "app/rooms/services/BaseRoomService.h"
#include "app/ui/Controls.h"

namespace mirovo {

/// The part of a form where somebody else fills the screen: one's own small preview, and the power-saving view that
/// shows the other's avatar in place of the video. Neither changes what is sent or received.
class PreviewControls {
public:
    explicit PreviewControls(FormOwner* screen) : _screen(screen) {}

    /// From now on it looks as the service's `isPreviewHidden` and `isPowerSaving` say. `other` may be null.
    void show(const BaseRoomService& service, const Ref<RoomMember>& other);

private:
    void displayPreview(bool isHidden);
    void displayMode(bool isPowerSaving);

    FormOwner* const _screen;
    DisposeBag _bag;
    Outlet<VideoView> _backgroundView{_screen, "backgroundView"};
    Outlet<View> _cameraView{_screen, "cameraView"};
    Outlet<VideoView> _cameraRenderView{_screen, "cameraRenderView"};
    Outlet<Button> _cameraOnBtn{_screen, "cameraOnBtn"};
    Outlet<View> _avatarView{_screen, "avatarView"};
    Outlet<ImageView> _avatarImage{_screen, "avatarImage"};
    Outlet<Label> _nameLabel{_screen, "nameLabel"};
    Outlet<Button> _modeBtn{_screen, "modeBtn"};
    Outlet<Label> _modeLabel{_screen, "modeLabel"};
};

} // namespace mirovo
