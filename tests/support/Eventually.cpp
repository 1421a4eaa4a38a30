#include "tests/support/Eventually.h"

#include <chrono>
#include <thread>

namespace support {

bool eventually(const std::function<bool()>& condition, const std::function<void()>& meanwhile) {
    using namespace std::chrono;
    const auto givenUp = steady_clock::now() + 60s;
    while (!condition()) {
        if (steady_clock::now() > givenUp)
            return false;
        if (meanwhile)
            meanwhile();
        std::this_thread::sleep_for(1ms);
    }
    return true;
}

} // namespace support
