#pragma once

#include "app/data/ModelCenter.h"
#include "app/shell/launch/StickerView.h"

namespace mirovo {

/// The place of a minimised meeting: a bar above the tabs, and the ways from it back into the room or out of it.
class RoomBar {
public:
    void follow(ConferenceProgress progress);

private:
    void install();

    std::unique_ptr<StickerView> _stickerView;
};

} // namespace mirovo
