#pragma once

#include "rtc/mme/common/MediaModule.h"
#include "rtc/mvd/core/MvdwEngine.h"

// The one running component, and the way in for the flat functions. It is also the way to the operations that have no
// flat function:
//
//     rtc::mvd::enter().run([](rtc::mvd::MvdwEngine& engine) { return engine.SuspendAllStrm(); }).result();
namespace rtc::mvd {

MediaModule<MvdwEngine>& videoModule();

inline ModuleCall<MvdwEngine> enter(const char* function = __builtin_FUNCTION(),
                                    const char* notRunning = NotRunningText) {
    return videoModule().enter(function, notRunning);
}

/// How an operation looks for its stream, and which words it has for one that it doesn't find.
enum class Lookup {
    InvalidId,       ///< "invalid id."
    InvalidStream,   ///< "invalid stream [7]."
    InvalidStreamId, ///< "invalid stream id<7>."
    ZeroIsFirst,     ///< as InvalidId, and id 0 means the first open stream
};

using StreamOperation = std::function<int(MvdStream&)>;

/// An operation on the engine that finds the stream, or fails with an error line.
std::function<int(MvdwEngine&)> onStream(MVD_STREAM_ID id, StreamOperation operation, Lookup lookup = Lookup::InvalidId,
                                         const char* function = __builtin_FUNCTION());

/// A whole call of a flat function that has no argument to check.
CallOutcome callStream(MVD_STREAM_ID id, StreamOperation operation, Lookup lookup = Lookup::InvalidId,
                       const char* function = __builtin_FUNCTION());

/// The same for a switch, with the line "stream [7] enable <what>".
int switchStream(MVD_STREAM_ID id, bool enable, const char* what, StreamOperation operation,
                 Lookup lookup = Lookup::InvalidId, const char* function = __builtin_FUNCTION());

} // namespace rtc::mvd
