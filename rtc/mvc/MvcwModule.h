#pragma once

#include "rtc/mme/common/MediaModule.h"
#include "rtc/mvc/engine/MvcwEngine.h"

// The way from a flat function to the engine. It is also the way to those operations of the engine's parts that have no
// flat function: `enter().run([](MvcwEngine& engine) { return engine.sounds.TonePlay(5, 200); }).result()`.
namespace rtc::mvc {

/// Mvc_Start, with another media engine than the real one. `create` may give null.
int start(const std::function<std::unique_ptr<qivmme::VoiceEngine>()>& create);

ModuleCall<MvcwEngine> enter(const char* function = __builtin_FUNCTION(), const char* notRunning = NotRunningText);

/// Makes an operation on the engine of `int operation(MvcwStrm&)`. For an unknown id it logs the complaint.
template <class Operation>
auto onStream(MVC_STREAM_ID id, Operation operation, const char* complaint = "invalid id.",
              const char* function = __builtin_FUNCTION()) {
    return [=](MvcwEngine& engine) {
        MvcwStrm* stream = engine.streams.find(id);
        return stream ? operation(*stream) : refuse(complaint, shortName(function));
    };
}

/// The same of `int operation(MvcwEngine&, int channel)`, for a stream that has its channel or for MVC_STREAM_ALL.
template <class Operation>
auto onChannel(MVC_STREAM_ID id, Operation operation, const char* function = __builtin_FUNCTION()) {
    return [=](MvcwEngine& engine) {
        if (id == MVC_STREAM_ALL)
            return operation(engine, qivmme::AllChannels);
        const MvcwStrm* stream = engine.streams.find(id);
        if (!stream)
            return refuse("invalid id.", shortName(function));
        const StreamChannel& channel = stream->channel();
        return channel.isMissing(shortName(function)) ? ZOS_FAILED : operation(engine, channel.number);
    };
}

} // namespace rtc::mvc
