#include "rtc/src/toolbox/SecureRandom.h"

#include <cerrno>
#include <sys/random.h>
#include <system_error>

namespace rtc {

void fillSecureRandom(std::span<uint8_t> bytes) {
    while (!bytes.empty()) {
        const ssize_t count = getrandom(bytes.data(), bytes.size(), 0);
        if (count >= 0)
            bytes = bytes.subspan(count);
        else if (errno != EINTR)
            throw std::system_error(errno, std::generic_category(), "getrandom");
    }
}

std::string secureRandomText(size_t length, std::string_view alphabet) {
    std::string text(length, '\0');
    // With 64 bits for each character, the remainder's bias is far too small to be observed.
    for (char& character : text)
        character = alphabet[secureRandom<uint64_t>() % alphabet.size()];
    return text;
}

} // namespace rtc
