#pragma once

#include "rtc/mdm/Parameters.h"

#include <memory>

namespace rtc::mdm {

/// Those that were loaded at the start, or the defaults while the store isn't started.
std::shared_ptr<const Parameters> currentParameters();

} // namespace rtc::mdm
