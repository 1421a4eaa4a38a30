#include "rtc/src/toolbox/SecureRandom.h"

#include <cerrno>
#include <sys/random.h>
#include <system_error>

// Alone in its file: a test program links a seeded generator in its place (tests/support/guard).
void rtc::fillSecureRandom(std::span<uint8_t> bytes) {
    while (!bytes.empty()) {
        const ssize_t count = getrandom(bytes.data(), bytes.size(), 0);
        if (count >= 0)
            bytes = bytes.subspan(count);
        else if (errno != EINTR)
            throw std::system_error(errno, std::generic_category(), "getrandom");
    }
}
