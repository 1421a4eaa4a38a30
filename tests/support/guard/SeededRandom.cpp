// Linked into every test program in place of the kernel's random numbers, so that a test that fails, fails again.

#include "rtc/src/toolbox/SecureRandom.h"

#include <algorithm>
#include <mutex>
#include <random>

void rtc::fillSecureRandom(std::span<uint8_t> bytes) {
    static std::mutex mutex;
    static std::mt19937 random;
    const std::lock_guard lock(mutex);
    std::ranges::generate(bytes, [] { return uint8_t(random()); });
}
