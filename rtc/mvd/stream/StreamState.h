#pragma once

#include "rtc/mvd/core/Log.h"
#include "rtc/mvd/core/Vie.h"
#include "rtc/mvd/stream/StreamSettings.h"
#include "rtc/mvd/stream/StreamStatistics.h"

namespace rtc::mvd {

/// What the parts of one stream share.
struct StreamState {
    StreamState(MVD_STREAM_ID streamId, const Vie& engine) : id(streamId), vie(engine) {}

    bool isSuspended() const { return channel == NoChannel; }
    /// Started, and not suspended.
    bool isRunning() const { return processing && !isSuspended(); }

    /// True, with a line that says so, when an operation has no channel to work on.
    bool skipsEngine(const char* operation = __builtin_FUNCTION()) const {
        if (isSuspended())
            mvdLog.info("%s do nothing when suspended.", operation);
        return isSuspended();
    }

    /// For a setting that waits for the start of a stream that isn't started.
    bool waitsForStart(const char* operation = __builtin_FUNCTION()) const {
        return !processing || skipsEngine(operation);
    }

    void show(Row row, const auto& value) { statistics.text().set(row, value); }

    /// An operation's result after an engine call: on success the row shows the new value.
    int show(int result, const char* step, Row row, const auto& value, const char* operation = __builtin_FUNCTION()) {
        if (failed(result, step, operation))
            return ZOS_FAILED;
        show(row, value);
        return ZOS_OK;
    }

    void showAdaptiveRange() {
        show(Row::Ars, onOff(coding.ars));
        show(Row::MinBitrate, coding.range.bitRateLow / 1000);
        show(Row::MaxBitrate, coding.range.bitRateHigh / 1000);
        show(Row::MinFrameRate, coding.range.frameRateLow);
        show(Row::MaxFrameRate, coding.range.frameRateHigh);
    }

    const MVD_STREAM_ID id;
    const Vie& vie;
    int channel = NoChannel;
    /// Across a suspension: that it is to be started again.
    bool processing = false;
    bool sending = false;

    CodingSettings coding;
    TransportSettings transport;
    StreamStatistics statistics;
};

} // namespace rtc::mvd
