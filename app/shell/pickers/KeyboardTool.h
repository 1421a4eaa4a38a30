#pragma once

#include "app/ui/forms/FormView.h"

namespace mirovo {

/// The bar above a picker: cancel at the left, confirm at the right.
class KeyboardTool : public FormView {
public:
    static std::unique_ptr<KeyboardTool> keyboardTool() { return loadFromNibFile<KeyboardTool>(); }

    /// Each sends its button when that is tapped.
    Signal<Button*> leftBtnObj() const { return tapsOf(leftButton); }
    Signal<Button*> rightBtnObj() const { return tapsOf(rightButton); }

    Outlet<Button> leftButton{this, "leftButton"};
    Outlet<Button> rightButton{this, "rightButton"};

private:
    static Signal<Button*> tapsOf(Button* button);
};

} // namespace mirovo
