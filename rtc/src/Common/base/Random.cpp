#include "Common/Random.h"

#include "Common/Util.h"

#include <random>

namespace Common {
namespace {

// Seeded by the system and not by the time: ids drawn by two phones in the same millisecond must differ.
std::mt19937_64& generator() {
    thread_local std::mt19937_64 instance = [] {
        std::random_device device;
        return std::mt19937_64(std::uniform_int_distribution<std::uint64_t>()(device));
    }();
    return instance;
}

} // namespace

unsigned getRand(unsigned max) {
    return std::uniform_int_distribution<unsigned>(0, max)(generator());
}

String createRandId() {
    return formatString("%016llx", static_cast<unsigned long long>(generator()()));
}

} // namespace Common
