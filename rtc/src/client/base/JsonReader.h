#pragma once

#include "rtc/src/client/base/JsonValue.h"

namespace vyx {

/// The value of a text, up to its first NUL; the empty value when it is unreadable. Others use JsonValue::parse.
JsonValue readJson(std::string_view text);

/// The length of the valid escape sequence with which the text begins, or 0.
size_t escapeSequenceLength(std::string_view text);

} // namespace vyx
