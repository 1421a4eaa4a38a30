#pragma once

#include "rtc/media/api/Trace.h"
#include "rtc/src/toolbox/Text.h"

namespace qivmme {

/// The engine's trace as one component of one channel writes to it.
template <TraceModule Module>
struct RateTrace {
    int id;

    [[gnu::format(printf, 3, 4)]] void operator()(TraceLevel level, const char* format, ...) const {
        if (!Trace::passes(level))
            return;
        va_list arguments;
        va_start(arguments, format);
        Trace::add(level, Module, id, "%s", rtc::formatTextV(format, arguments).c_str());
        va_end(arguments);
    }
};

using RtpTrace = RateTrace<TraceModule::RtpRtcp>;
using CodingTrace = RateTrace<TraceModule::VideoCoding>;

} // namespace qivmme
