#pragma once

#include <optional>
#include <string>
#include <string_view>

// Base64 as in RFC 4648: the standard alphabet, padded, without line breaks.
namespace rtc {

std::string encodeBase64(std::string_view bytes);

/// Nothing unless the text is whole groups of four, with no blanks and with padding only at its end.
std::optional<std::string> decodeBase64(std::string_view text);

} // namespace rtc
