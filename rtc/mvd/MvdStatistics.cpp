#include "rtc/mvd/MvdStatistics.h"

#include "rtc/mvd/Module.h"

using namespace mvd;

namespace {

std::optional<std::string> textOf(MVD_STREAM_ID id, std::string (StreamTexts::*which)() const,
                                  const char* function = __builtin_FUNCTION()) {
    std::optional<std::string> text;
    const auto read = [&](MvdStream& stream) {
        text = (stream.statistics().text().*which)();
        return ZOS_OK;
    };
    callStream(id, read, Lookup::InvalidId, function);
    return text;
}

} // namespace

std::optional<std::string> Mvd_GetStatistics(MVD_STREAM_ID id) {
    return textOf(id, &StreamTexts::whole);
}

std::optional<std::string> Mvd_GetSentStats(MVD_STREAM_ID id) {
    return textOf(id, &StreamTexts::sent);
}

std::optional<std::string> Mvd_GetRecvStats(MVD_STREAM_ID id) {
    return textOf(id, &StreamTexts::received);
}

std::optional<std::string> Mvd_GetConfigStats(MVD_STREAM_ID id) {
    return textOf(id, &StreamTexts::configuration);
}

int Mvd_GetSessionReport(MVD_STREAM_ID id, MvdSessionReport& report) {
    report = {};
    return callStream(id, [&](MvdStream& stream) { return stream.GetSessionReport(report); }).result();
}
