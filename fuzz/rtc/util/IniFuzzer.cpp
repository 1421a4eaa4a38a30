#include "rtc/src/util/Ini.h"

#include <cstdint>
#include <cstdlib>

// Whatever was read is read back the same from its own print.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const auto ini = ZOS_INI::parse({reinterpret_cast<const char*>(data), size});
    if (ZOS_INI::parse(ini.print()).sections() != ini.sections())
        std::abort();
    return 0;
}
