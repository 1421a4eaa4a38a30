#pragma once

#include "app/rooms/screens/bubbles/BubbleCell.h"

namespace mirovo {

/// The five newest notices, the newest at the bottom. One that has gone leaves a gap until the next comes. On a screen
/// that is too low for all, the oldest gives way.
class BubbleView : public FormView {
public:
    void addBubbleObject(BubbleCellObjet notice);

private:
    Outlets<BubbleCell> _rows{this, "rows"};
    /// The newest first.
    Refs<BubbleCellObjet> _bubbleList;
};

} // namespace mirovo
