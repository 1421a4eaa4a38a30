#include "rtc/mvc/MvcStatistics.h"

#include "rtc/mvc/MvcwModule.h"

using namespace rtc::mvc;

namespace {

std::optional<std::string> textOf(MVC_STREAM_ID id, std::string (StreamStatistics::*getter)() const,
                                  const char* function = __builtin_FUNCTION()) {
    return enter(function, "not init or in terminating.").get([&](MvcwEngine& engine) -> std::optional<std::string> {
        if (const MvcwStrm* stream = engine.streams.find(id))
            return (stream->statistics.*getter)();
        refuse("invalid id.", rtc::shortName(function));
        return std::nullopt;
    });
}

} // namespace

std::optional<std::string> Mvc_GetStatistics(MVC_STREAM_ID id) {
    return textOf(id, &StreamStatistics::GetStatistics);
}

std::optional<std::string> Mvc_GetSentStats(MVC_STREAM_ID id) {
    return textOf(id, &StreamStatistics::GetSentStats);
}

std::optional<std::string> Mvc_GetRecvStats(MVC_STREAM_ID id) {
    return textOf(id, &StreamStatistics::GetRecvStats);
}

std::optional<std::string> Mvc_GetConfigStats(MVC_STREAM_ID id) {
    return textOf(id, &StreamStatistics::GetConfigStats);
}

int Mvc_GetSessionReport(MVC_STREAM_ID id, MvcSessionReport& report) {
    report = {};
    const auto fill = [&](MvcwStrm& stream) {
        report = stream.statistics.GetSessionReport();
        return ZOS_OK;
    };
    return enter(__func__, "not init").run(onStream(id, fill)).result();
}
