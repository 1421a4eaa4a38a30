#include "Common/NetAddr.h"

#include <cstdlib>

// Host texts come from locators and peers. Whatever is read as an address must be written as the same address.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const auto addr = Common::net_addr_make({reinterpret_cast<const char*>(data), size}, 1);
    if (addr && Common::net_addr_make(addr->host().view(), 1) != addr)
        std::abort();
    return 0;
}
