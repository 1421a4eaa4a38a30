#include "rtc/external/src/Client/core/LogSink.h"

#include "Common/Log.h"
#include "rtc/external/src/Client/Client.h"

namespace Client {
namespace {

struct Sink final : virtual Common::Shared {
    explicit Sink(LogSink function) : write(std::move(function)) {}
    const LogSink write;
};

/// Never freed: a thread may log while the process ends.
Common::Handle<Sink>& installed() {
    static auto& sink = *new Common::Handle<Sink>;
    return sink;
}

} // namespace

void setLogSink(LogSink sink) {
    installed() = sink ? Common::makeHandle<Sink>(std::move(sink)) : nullptr;
}

void forwardLogToSink() {
    Common::setLogCallback([](int level, const char*, const Common::String& text) {
        if (const Common::Handle<Sink> sink = installed())
            sink->write(level == Common::LogError, text);
    });
}

} // namespace Client
