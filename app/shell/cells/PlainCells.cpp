#include "app/shell/cells/PlainCells.h"

namespace mirovo {

MIROVO_REGISTER(EmptyCell);
MIROVO_REGISTER(TextCenterCell);
MIROVO_REGISTER(IndicatorSectionCell);
MIROVO_REGISTER(PictureSectionCell);

} // namespace mirovo
