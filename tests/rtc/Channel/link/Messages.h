#pragma once

#include "Common/Stream.h"

#include <string_view>

namespace support {

/// `size` bytes that differ with `number` and along the message.
Common::Stream patterned(int number, int size);

/// "03E8 00 FF" as bytes; blanks only help the reader.
Common::Stream hex(std::string_view digits);

} // namespace support
