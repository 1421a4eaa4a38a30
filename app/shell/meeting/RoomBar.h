#pragma once

#include "app/data/ModelCenter.h"
#include "app/shell/meeting/StickerView.h"

namespace mirovo {

/// The place of a minimised meeting: a bar above the tabs, and the ways from it back into the room or out of it. It
/// shows while no screen is presented, and the pages under it end above it.
class RoomBar {
public:
    void follow(ConferenceProgress progress);

private:
    void install();
    void update();

    std::unique_ptr<StickerView> _stickerView;
    DisposeBag _bag;
};

} // namespace mirovo
