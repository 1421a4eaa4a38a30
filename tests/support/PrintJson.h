#pragma once

#include "rtc/src/util/Json.h"

#include <ostream>

namespace rtc {

inline void PrintTo(const Json& json, std::ostream* out) {
    *out << json.print();
}

} // namespace rtc
