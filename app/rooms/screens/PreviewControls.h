#pragma once

#include "app/rooms/conference/VideoView.h"
#include "app/rooms/model/RoomMember.h"
#include "app/ui/Controls.h"

namespace mirovo {

/// The part of a form where somebody else fills the screen: one's own small preview, and the power-saving view that
/// shows the other's avatar in place of the video. Neither changes what is sent or received.
class PreviewControls {
public:
    explicit PreviewControls(FormOwner* screen) : _screen(screen) {}

    /// Either may be null.
    void show(const Ref<RoomMember>& myself, const Ref<RoomMember>& other);
    void setPreviewVisible(bool visible);
    void switchMode();

private:
    FormOwner* const _screen;
    bool _isPowerSave = false;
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
