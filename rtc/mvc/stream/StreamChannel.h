#pragma once

#include "rtc/media/api/VoiceEngine.h"
#include "rtc/mme/MmeProvision.h"
#include "rtc/mvc/MvcTypes.h"
#include "rtc/mvc/engine/Refusals.h"
#include "rtc/mvc/stream/StatisticsRows.h"

namespace rtc::mvc {

/// What the parts of a stream share: its engine channel, which it lacks while it is suspended, and its statistics text.
struct StreamChannel {
    qivmme::VoiceEngine& engine;
    const MVC_STREAM_ID streamId;
    /// Beware that some of the engine's calls take -1 for all channels.
    int number = -1;
    StatisticsText text{StatisticsLabels};

    bool isLive() const { return number >= 0; }

    /// For a setter that has stored its value: true, with a log line, when that is all it can do for now.
    bool defers(const char* operation = __builtin_FUNCTION()) const;
    /// For an operation that needs the channel: true, with an error line, when there is none.
    bool isMissing(const char* operation = __builtin_FUNCTION()) const;

    /// What most setters do. `tell(channel)` gives the value to the engine; it is stored once the engine has accepted
    /// it, or at once while the stream is suspended.
    template <class Value, class Tell>
    int apply(Value& setting, const Value& value, const char* action, Tell tell,
              const char* operation = __builtin_FUNCTION()) const {
        if (!defers(operation) && failed(tell(number), action, operation))
            return ZOS_FAILED;
        setting = value;
        return ZOS_OK;
    }

    /// Since the channel was made; none while the stream is suspended.
    std::optional<qivmme::VoiceDataCounters> counters() const;

    void showModeName(size_t row, MME_VALUE_TABLE names, uint32_t mode);
};

} // namespace rtc::mvc
