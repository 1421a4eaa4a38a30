#pragma once

#include "Common/Stream.h"
#include "Common/String.h"

#include <array>
#include <cstdarg>

namespace Common {

String encodeBase64(const Stream& data);
/// Blanks around the text are ignored. On failure `out` is empty.
bool decodeBase64(const String& text, Stream& out);

/// Thirty-two lower-case hexadecimal digits.
String md5Hex(const String& text);

/// As printf; the result is cut at 8190 characters.
[[gnu::format(printf, 1, 2)]] String formatString(const char* format, ...);
[[gnu::format(printf, 1, 0)]] String formatStringV(const char* format, std::va_list arguments);

/// The size in bytes and the time of the last change in seconds since 1970; both stay untouched on failure.
bool getFileInfo(const String& path, long long& size, long& mtime);

} // namespace Common
