#include "rtc/mvd/MvdStatistics.h"

#include "rtc/mvd/Module.h"

using namespace rtc::mvd;

namespace {

std::optional<std::string> textOf(MVD_STREAM_ID id, std::string (StreamTexts::*which)() const,
                                  const char* function = __builtin_FUNCTION()) {
    return enter(function, "not init").get([&](MvdwEngine& engine) -> std::optional<std::string> {
        if (const auto stream = engine.streams().byId(id))
            return (stream->statistics().text().*which)();
        refuse("invalid id.", rtc::shortName(function));
        return std::nullopt;
    });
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
    const auto fill = [&](MvdStream& stream) { return stream.GetSessionReport(report); };
    return enter(__func__, "not init").run(onStream(id, fill)).result();
}
