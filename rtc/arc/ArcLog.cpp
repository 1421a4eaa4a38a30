#include "rtc/arc/ArcLog.h"

#include "rtc/arc/ArcConfig.h"
#include "rtc/src/zos/Log.h"

namespace {

[[gnu::format(printf, 3, 0)]] void print(const char* tag, uint32_t level, const char* format, va_list arguments) {
    if (Arc_CfgGetLogLevel() & level)
        Zos_LogPrintV(tag, level, format, arguments);
}

} // namespace

void Arc_LogErrStr(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    print("ARC", ZOS_LOG_ERROR, format, arguments);
    va_end(arguments);
}

void Arc_LogInfoStr(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    print("ARC", ZOS_LOG_INFO, format, arguments);
    va_end(arguments);
}

void Arc_LogDbgStr(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    print("ARC", ZOS_LOG_DEBUG, format, arguments);
    va_end(arguments);
}

void Arc_LogFuncStr(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    print("ARC", ZOS_LOG_FUNC, format, arguments);
    va_end(arguments);
}

void Arc_AcLogHook(int level, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    print("ARCL", level == 0 ? ZOS_LOG_ERROR : level == 1 ? ZOS_LOG_INFO : ZOS_LOG_DEBUG, format, arguments);
    va_end(arguments);
}
