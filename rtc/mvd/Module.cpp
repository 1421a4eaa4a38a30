#include "rtc/mvd/Module.h"

#include "rtc/src/toolbox/Immortal.h"

namespace rtc::mvd {
namespace {

struct VideoModule : MediaModule<MvdwEngine> {
    VideoModule() : MediaModule(mvdLog, "MVD") {}
};

int complain(MVD_STREAM_ID id, Lookup lookup, const char* operation) {
    if (lookup == Lookup::InvalidStream)
        return mvdLog.failure("%s invalid stream [%u].", operation, id);
    if (lookup == Lookup::InvalidStreamId)
        return mvdLog.failure("%s invalid stream id<%d>.", operation, id);
    return refuse("invalid id.", operation);
}

} // namespace

MediaModule<MvdwEngine>& videoModule() {
    return immortal<VideoModule>();
}

std::function<int(MvdwEngine&)> onStream(MVD_STREAM_ID id, StreamOperation operation, Lookup lookup,
                                         const char* function) {
    return [=, operation = std::move(operation)](MvdwEngine& engine) {
        const bool first = lookup == Lookup::ZeroIsFirst && id == MVD_STREAM_NONE;
        const auto stream = first ? engine.streams().first() : engine.streams().byId(id);
        return stream ? operation(*stream) : complain(id, lookup, shortName(function));
    };
}

CallOutcome callStream(MVD_STREAM_ID id, StreamOperation operation, Lookup lookup, const char* function) {
    return enter(function).run(onStream(id, std::move(operation), lookup, function));
}

int switchStream(MVD_STREAM_ID id, bool enable, const char* what, StreamOperation operation, Lookup lookup,
                 const char* function) {
    return callStream(id, std::move(operation), lookup, function)
        .log("stream [%u] %s %s", id, enableOrDisable(enable), what);
}

} // namespace rtc::mvd
