#pragma once

#include "app/ui/Controls.h"

namespace mirovo {

class Room;

/// The bar that stands for a meeting whose screen is put away.
class StickerView : public FormView {
public:
    StickerView();

    void setRoom(const Room& room);
    /// A word before the host's name, or none.
    void setStatus(const QString& status);

private:
    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<Label> _statusLabel{this, "statusLabel"};
    Outlet<Label> _nameLabel{this, "nameLabel"};
    Outlet<ImageView> _avatarImage{this, "avatarImage"};
};

} // namespace mirovo
