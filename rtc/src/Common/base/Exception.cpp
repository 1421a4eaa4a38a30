#include "Common/Exception.h"

namespace Common {

Exception::Exception(String reason, const char* file, int line)
    : Exception(std::move(reason), String(file) + ":" + String(line)) {}

Exception::Exception(String reason, String location) noexcept
    : _reason(std::move(reason)), _location(std::move(location)) {}

} // namespace Common
