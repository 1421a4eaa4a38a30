#include "app/shell/cells/TitleArrowCell.h"

namespace mirovo {

MIROVO_REGISTER(TitleArrowCell);

} // namespace mirovo
