#include "rtc/mme/common/TraceSetup.h"

#include "rtc/media/api/Trace.h"
#include "rtc/mme/EngineTrace.h"
#include "rtc/mme/MmeConfig.h"
#include "rtc/mme/MmeLog.h"
#include "rtc/src/toolbox/Immortal.h"

namespace rtc {
namespace {

struct ToTraceLog : qivmme::TraceCallback {
    void onTrace(qivmme::TraceLevel, std::string_view line) override { Mme_TraceWrite(line); }
};

} // namespace

void startEngineTrace() {
    const bool toLog = Mme_CfgGetTraceToLog();
    if (toLog) {
        Mme_LogFileOpen();
        qivmme::Trace::setCallback(&immortal<ToTraceLog>());
    }
    setEngineTrace(toLog ? "" : Mme_CfgGetLogFile(), Mme_CfgGetLogLevelX());
}

void stopEngineTrace() {
    qivmme::Trace::setCallback(nullptr);
}

void setEngineTrace(std::string_view name, uint32_t level) {
    if (level != 0)
        qivmme::Trace::setFilter(traceFilterFor(level));
    if (!name.empty())
        qivmme::Trace::setFile(nextTraceFile(name));
    else if (level == 0)
        qivmme::Trace::setFile("");
}

} // namespace rtc
