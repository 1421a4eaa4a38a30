#include "Common/Util.h"

#include "Common/Exception.h"
#include "rtc/src/base64/Base64.h"
#include "rtc/src/toolbox/Digest.h"
#include "rtc/src/toolbox/Text.h"

#include <algorithm>
#include <cstdio>
#include <sys/stat.h>

namespace Common {

String encodeBase64(const Stream& data) {
    return rtc::encodeBase64(data.buffer().view());
}

bool decodeBase64(const String& text, Stream& out) {
    const std::optional<std::string> bytes = rtc::decodeBase64(rtc::trimmed(text.buffer().view()));
    out = bytes ? Stream(bytes->data(), static_cast<int>(bytes->size())) : Stream();
    return bytes.has_value();
}

String md5Hex(const String& text) {
    return rtc::toHex(rtc::md5(text.buffer().view()));
}

String formatString(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    String text = formatStringV(format, arguments);
    va_end(arguments);
    return text;
}

String formatStringV(const char* format, std::va_list arguments) {
    constexpr int MaxLength = 8190;
    std::array<char, MaxLength + 1> text;
    const int length = std::vsnprintf(text.data(), text.size(), format, arguments);
    return String(text.data(), std::clamp(length, 0, MaxLength));
}

bool getFileInfo(const String& path, long long& size, long& mtime) {
    struct stat status {};
    if (::stat(path.c_str(), &status) != 0)
        return false;
    size = status.st_size;
    mtime = status.st_mtime;
    return true;
}

} // namespace Common
