#include "rtc/mtc/features/AuthorisationCode.h"

#include "rtc/src/toolbox/Text.h"

#include <algorithm>

namespace rtc::mtc {

AuthorisationCode AuthorisationCode::read(std::string lines) {
    AuthorisationCode code;
    std::ranges::replace(lines, '\r', '\n');
    for (const std::string_view line : split(lines, '\n')) {
        const size_t equals = line.find('=');
        if (equals == std::string_view::npos)
            continue;
        const std::string name = toLower(trimmed(line.substr(0, equals)));
        const std::string_view value = trimmed(line.substr(equals + 1));
        if (name == "id")
            code.id = value;
        else if (name == "begin")
            code.begin = parseNumber<uint32_t>(value).value_or(0);
        else if (name == "end")
            code.end = parseNumber<uint32_t>(value).value_or(0);
    }
    return code;
}

} // namespace rtc::mtc
