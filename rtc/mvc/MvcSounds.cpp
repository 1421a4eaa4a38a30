#include "rtc/mvc/MvcSounds.h"

#include "rtc/mvc/MvcwModule.h"

using namespace rtc;
using namespace rtc::mvc;

namespace {

constexpr MVC_STREAM_ID noneMeansAll(MVC_STREAM_ID id) {
    return id == MVC_STREAM_NONE ? MVC_STREAM_ALL : id;
}

} // namespace

int Mvc_SndPlayStartX(const std::string& path, uint32_t fileType, uint32_t lengthMs, uint32_t cycle, uint32_t startMs,
                      uint32_t stopMs) {
    return enter()
        .require(!path.empty(), "null file name.")
        .run([&](MvcwEngine& engine) { return engine.sounds.SndPlayStartX(path, fileType, cycle, startMs, stopMs); })
        .log("file %s type %d len %dms cycle %d startTime %d stopTime %d", path.c_str(), fileType, lengthMs, cycle,
             startMs, stopMs);
}

int Mvc_SndPlayStop() {
    return enter().run([](MvcwEngine& engine) { return engine.sounds.SndPlayStop(); }).log("%s", "");
}

int Mvc_SndPlayStopByType(uint32_t soundType) {
    return enter()
        .run([&](MvcwEngine& engine) { return engine.sounds.SndPlayStopByType(soundType); })
        .log("type %d.", soundType);
}

int Mvc_SndSendStartX(MVC_STREAM_ID id, const std::string& path, uint32_t fileType, uint32_t lengthMs, bool loop,
                      bool mix) {
    const auto send = [&](MvcwEngine& engine, int channel) {
        return engine.sounds.SndSendStartX(channel, path, fileType, loop, mix);
    };
    return enter()
        .require(!path.empty(), "null file name.")
        .run(onChannel(id, send))
        .log("stream [%u] file %s type %d len %dms loop %d mix %s", id, path.c_str(), fileType, lengthMs, loop,
             enableOrDisable(mix));
}

int Mvc_SndSendStop(MVC_STREAM_ID id) {
    return enter()
        .run(onChannel(id, [](MvcwEngine& engine, int channel) { return engine.sounds.SndSendStop(channel); }))
        .log("stream [%u].", id);
}

int Mvc_RecPlayStart(MVC_STREAM_ID id, const std::string& path, uint32_t fileType) {
    const auto record = [&](MvcwEngine& engine, int channel) {
        return engine.recorder.RecPlayStart(channel, path, fileType);
    };
    return enter()
        .require(!path.empty(), "null file name.")
        .run(onChannel(noneMeansAll(id), record))
        .log("stream [%u] %s %d.", id, path.c_str(), fileType);
}

int Mvc_RecPlayStop(MVC_STREAM_ID id) {
    const auto stop = [](MvcwEngine& engine, int channel) { return engine.recorder.RecPlayStop(channel); };
    return enter().run(onChannel(noneMeansAll(id), stop)).log("stream [%u].", id);
}
