#include "rtc/src/toolbox/Digest.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <stdexcept>
#include <string>

namespace rtc {
namespace {

/// Looking an algorithm up costs more than the digest of a short text, so each is looked up once.
const EVP_MD* fetch(const char* name) {
    // Detached threads may still be making calls while the process exits.
    OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);
    return EVP_MD_fetch(nullptr, name, nullptr);
}

template <size_t Size>
std::array<uint8_t, Size> digest(const EVP_MD* algorithm, const char* name, std::string_view bytes) {
    std::array<uint8_t, Size> result{};
    if (!algorithm || !EVP_Digest(bytes.data(), bytes.size(), result.data(), nullptr, algorithm, nullptr))
        throw std::runtime_error(std::string(name) + " is not available");
    return result;
}

} // namespace

std::array<uint8_t, 16> md5(std::string_view bytes) {
    static const EVP_MD* const algorithm = fetch("MD5");
    return digest<16>(algorithm, "md5", bytes);
}

std::array<uint8_t, 20> sha1(std::string_view bytes) {
    static const EVP_MD* const algorithm = fetch("SHA1");
    return digest<20>(algorithm, "sha1", bytes);
}

} // namespace rtc
