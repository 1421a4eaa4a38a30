#pragma once

#include <optional>
#include <string>
#include <string_view>

// Base64 as in RFC 4648: padded, without line breaks.
namespace rtc {

/// The URL-safe alphabet has "-" and "_" where the standard one has "+" and "/".
enum class Base64Alphabet { Standard, UrlSafe };

std::string encodeBase64(std::string_view bytes, Base64Alphabet alphabet = Base64Alphabet::Standard);

/// Nothing unless the text is whole groups of four, with no blanks and with padding only at its end.
std::optional<std::string> decodeBase64(std::string_view text, Base64Alphabet alphabet = Base64Alphabet::Standard);

} // namespace rtc
