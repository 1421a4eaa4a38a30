#include "rtc/mtc/api/Environment.h"

#include "rtc/mtc/MtcUser.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rne/ReachabilityWatch.h"
#include "rtc/src/zos/Slots.h"

namespace rtc::mtc {
namespace {

constexpr uint32_t Slot = 192;

} // namespace

Environment::Environment() = default;
Environment::~Environment() = default;

// The record is never detached.
Environment& environment() {
    return *Zos_SysEnvObtain<Environment>(Slot);
}

int refuse(const char* reason, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    mtcLog.printV(ZOS_LOG_ERROR, format, arguments);
    va_end(arguments);
    Mtc_SetLastReason(reason);
    return ZOS_FAILED;
}

void printToConsole(const std::string& line) {
    Zos_Print(line + "\n");
}

} // namespace rtc::mtc
