#include "app/shell/pickers/KeyboardTool.h"

namespace mirovo {

Signal<Button*> KeyboardTool::tapsOf(Button* button) {
    return button->tapped().map([button] { return button; });
}

MIROVO_REGISTER(KeyboardTool);

} // namespace mirovo
