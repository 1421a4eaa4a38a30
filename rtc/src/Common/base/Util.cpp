#include "Common/Util.h"

#include "Common/Exception.h"
#include "rtc/src/Common/base/Blanks.h"
#include "rtc/src/base64/Base64.h"

#include <algorithm>
#include <cstdio>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <sys/stat.h>

namespace Common {

String encodeBase64(const Stream& data) {
    return rtc::encodeBase64(data.buffer().view());
}

bool decodeBase64(const String& text, Stream& out) {
    const std::optional<std::string> bytes = rtc::decodeBase64(withoutBlanks(text.buffer().view()));
    out = bytes ? Stream(bytes->data(), static_cast<int>(bytes->size())) : Stream();
    return bytes.has_value();
}

std::array<unsigned char, 16> md5(std::string_view bytes) {
    // Looking the algorithm up costs more than the digest of a short text.
    static const EVP_MD* const algorithm = [] {
        // Detached threads may still be making calls while the process exits.
        OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);
        return EVP_MD_fetch(nullptr, "MD5", nullptr);
    }();
    std::array<unsigned char, 16> digest{};
    if (!algorithm || !EVP_Digest(bytes.data(), bytes.size(), digest.data(), nullptr, algorithm, nullptr))
        throw Exception("md5 is not available");
    return digest;
}

String md5Hex(const String& text) {
    String hex;
    for (const unsigned char byte : md5(text.buffer().view()))
        hex += formatString("%02x", byte);
    return hex;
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
