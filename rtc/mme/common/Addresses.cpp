#include "rtc/mme/common/Addresses.h"

#include "rtc/src/toolbox/Text.h"

#include <algorithm>

namespace rtc {

bool checkIp(const ModuleLog& log, std::string_view text, const char* operation) {
    const auto groups = split(text, '.');
    const auto isOctet = [](std::string_view group) { return group.size() <= 3 && parseNumber<uint8_t>(group); };
    const bool valid = groups.size() == 4 && std::ranges::all_of(groups, isOctet);
    if (!valid)
        log.error("%s invalid IP string<%s>", operation, std::string(text).c_str());
    return valid;
}

} // namespace rtc
