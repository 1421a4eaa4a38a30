#include "rtc/src/Common/transport/CallLog.h"

#include "Common/Log.h"
#include "Common/Util.h"

#include <cstdint>

namespace Common {

bool logsCall(int level, const String& command) {
    return isLogged(level) && getLogLevel(command) > level;
}

String accountPart(const StrStrMap& params) {
    const auto account = params.find("account");
    return account == params.end() || account->second.empty() ? String() : ",account[" + account->second + "]";
}

String thisPart(const void* call) {
    return formatString(",this:[%llx]", static_cast<unsigned long long>(reinterpret_cast<uintptr_t>(call)));
}

String dumpPart(const Stream& data) {
    constexpr const char* Digits = "0123456789ABCDEF";
    std::string hex, text;
    char shown[255];
    for (const unsigned char byte : data.peek(0, shown)) {
        hex += {Digits[byte >> 4], Digits[byte & 15], ' '};
        text += byte >= 0x20 && byte <= 0x7E ? char(byte) : '.';
    }
    return hex + text;
}

} // namespace Common
