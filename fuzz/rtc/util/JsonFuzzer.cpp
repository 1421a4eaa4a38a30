#include "rtc/src/util/Json.h"

#include <cstdlib>

// Whatever was accepted is read back the same from its own print.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const auto json = rtc::Json::parse({reinterpret_cast<const char*>(data), size});
    if (json && rtc::Json::parse(json->print()) != json)
        std::abort();
    return 0;
}
