#include "app/shell/launch/LaunchVC.h"

namespace mirovo {

MIROVO_REGISTER(LaunchVC);

} // namespace mirovo
