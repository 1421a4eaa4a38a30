#include "rtc/mme/common/ModuleCall.h"

#include "rtc/src/toolbox/Text.h"

namespace rtc {

int CallOutcome::log(const char* format, ...) const {
    if (!_hasRun)
        return _result;
    va_list arguments;
    va_start(arguments, format);
    const std::string text = formatTextV(format, arguments);
    va_end(arguments);
    _log.print(_result == ZOS_OK ? ZOS_LOG_INFO : ZOS_LOG_ERROR, "%s %s", shortName(_function), text.c_str());
    return _result;
}

int CallOutcome::logValue(const char* format, ...) const {
    if (_result != ZOS_OK)
        return log("failed.");
    va_list arguments;
    va_start(arguments, format);
    const std::string text = formatTextV(format, arguments);
    va_end(arguments);
    return log("%s", text.c_str());
}

} // namespace rtc
