#include "app/shell/cells/TitleView.h"

namespace mirovo {

MIROVO_REGISTER(TitleView);

} // namespace mirovo
