#include "rtc/mvc/MvcProcessing.h"

#include "rtc/mvc/MvcwModule.h"

using namespace rtc;
using namespace rtc::mvc;

namespace {

constexpr uint32_t LowestAgcTarget = 31;

template <class Operation>
auto onProcessing(MVC_STREAM_ID id, Operation operation, const char* function = __builtin_FUNCTION()) {
    return onStream(
        id, [=](MvcwStrm& stream) { return operation(stream.processing); }, "invalid id", function);
}

} // namespace

int Mvc_DspSetAecEnable(bool enable) {
    return enter()
        .run([&](MvcwEngine& engine) { return engine.microphone.DspSetAecEnable(enable); })
        .log("set %s", enableOrDisable(enable));
}

int Mvc_DspSetAecMode(uint32_t mode) {
    return enter().run([&](MvcwEngine& engine) { return engine.microphone.DspSetAecMode(mode); }).log("mode %d.", mode);
}

int Mvc_DspSetAecInitSuppMode(uint32_t mode) {
    return enter()
        .run([&](MvcwEngine& engine) { return engine.microphone.DspSetAecInitSuppMode(mode); })
        .log("mode %d.", mode);
}

int Mvc_DspSetAecDelay(int milliseconds) {
    return enter()
        .run([&](MvcwEngine& engine) { return engine.microphone.DspSetAecDelay(milliseconds); })
        .log("Delay %i.", milliseconds);
}

int Mvc_DspSetAnrEnable(bool enable) {
    return enter()
        .run([&](MvcwEngine& engine) { return engine.microphone.DspSetAnrEnable(enable); })
        .log("set %s", enableOrDisable(enable));
}

int Mvc_DspSetAnrMode(uint32_t mode) {
    return enter().run([&](MvcwEngine& engine) { return engine.microphone.DspSetAnrMode(mode); }).log("mode %d.", mode);
}

int Mvc_DspSetAgcEnable(bool enable) {
    return enter()
        .run([&](MvcwEngine& engine) { return engine.microphone.DspSetAgcEnable(enable); })
        .log("set %s", enableOrDisable(enable));
}

int Mvc_DspSetAgcMode(uint32_t mode) {
    return enter().run([&](MvcwEngine& engine) { return engine.microphone.DspSetAgcMode(mode); }).log("mode %d", mode);
}

int Mvc_DspSetAgcTgt(uint32_t target) {
    return enter()
        .require(target <= LowestAgcTarget, "invalid parameter.")
        .run([&](MvcwEngine& engine) { return engine.microphone.DspSetAgcTgt(target); })
        .log("set %d.", target);
}

int Mvc_DspSetRxAnrEnable(MVC_STREAM_ID id, bool enable) {
    return enter()
        .run(onProcessing(id, [&](StreamProcessing& processing) { return processing.DspSetRxAnrEnable(enable); }))
        .log("stream [%u] set %s.", id, enableOrDisable(enable));
}

int Mvc_DspSetRxAnrMode(MVC_STREAM_ID id, uint32_t mode) {
    return enter()
        .run(onProcessing(id, [&](StreamProcessing& processing) { return processing.DspSetRxAnrMode(mode); }))
        .log("stream [%u] mode %d.", id, mode);
}

int Mvc_DspSetRxAgcEnable(MVC_STREAM_ID id, bool enable) {
    return enter()
        .run(onProcessing(id, [&](StreamProcessing& processing) { return processing.DspSetRxAgcEnable(enable); }))
        .log("stream [%u] set %s.", id, enableOrDisable(enable));
}

int Mvc_DspSetRxAgcMode(MVC_STREAM_ID id, uint32_t mode) {
    return enter()
        .run(onProcessing(id, [&](StreamProcessing& processing) { return processing.DspSetRxAgcMode(mode); }))
        .log("stream [%u] mode %d.", id, mode);
}

int Mvc_DspSetRxAgcTgt(MVC_STREAM_ID id, uint32_t target) {
    return enter()
        .require(target <= LowestAgcTarget, "invalid parameter.")
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.processing.DspSetRxAgcTgt(target); }))
        .log("stream [%u] set %d.", id, target);
}

int Mvc_DspSetVadEnable(MVC_STREAM_ID id, bool enable) {
    return enter()
        .run(onProcessing(id, [&](StreamProcessing& processing) { return processing.DspSetVadEnable(enable); }))
        .log("stream [%u] set vad %s.", id, enableOrDisable(enable));
}

int Mvc_DspSetVadMode(MVC_STREAM_ID id, uint32_t mode) {
    return enter()
        .run(onProcessing(id, [&](StreamProcessing& processing) { return processing.DspSetVadMode(mode); }))
        .log("stream [%u] set vad mode %d.", id, mode);
}

int Mvc_SpkGetLv(MVC_STREAM_ID id, uint32_t& level) {
    return enter()
        .run(onChannel(id, [&](MvcwEngine& engine, int channel) { return engine.levels.SpkGetLv(channel, level); }))
        .logValue("stream [%u] level %d.", id, level);
}

int Mvc_SpkSetScale(MVC_STREAM_ID id, float scale) {
    const auto forOne = onStream(id, [&](MvcwStrm& stream) { return stream.processing.SpkSetScale(scale); });
    const auto set = [&](MvcwEngine& engine) {
        return id == MVC_STREAM_ALL ? engine.levels.SpkSetScale(scale) : forOne(engine);
    };
    return enter().run(set).log("stream [%u] scale %f.", id, scale);
}

int Mvc_DevGetInput(std::string& name) {
    return enter()
        .run([&](MvcwEngine& engine) { return engine.devices.DevGetInput(name); })
        .logValue("%s", name.c_str());
}

int Mvc_DevGetInputCount(uint32_t& count) {
    return enter()
        .run([&](MvcwEngine& engine) { return engine.devices.DevGetInputCount(count); })
        .logValue("count %d", count);
}

int Mvc_DevEnumInput(uint32_t index, std::string& name) {
    return enter()
        .run([&](MvcwEngine& engine) { return engine.devices.DevEnumInput(index, name); })
        .logValue("%d %s", index, name.c_str());
}

int Mvc_DevGetOutput(std::string& name) {
    return enter()
        .run([&](MvcwEngine& engine) { return engine.devices.DevGetOutput(name); })
        .logValue("%s", name.c_str());
}

int Mvc_DevGetOutputCount(uint32_t& count) {
    return enter()
        .run([&](MvcwEngine& engine) { return engine.devices.DevGetOutputCount(count); })
        .logValue("count %d", count);
}

int Mvc_DevEnumOutput(uint32_t index, std::string& name) {
    return enter()
        .run([&](MvcwEngine& engine) { return engine.devices.DevEnumOutput(index, name); })
        .logValue("%d %s", index, name.c_str());
}
