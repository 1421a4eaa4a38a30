#pragma once

#include "Common/String.h"

// Pseudo-random numbers for any thread; not for secrets.
namespace Common {

/// From 0 to `max`, both included.
unsigned getRand(unsigned max);

/// Sixteen lower-case hexadecimal digits.
String createRandId();

} // namespace Common
