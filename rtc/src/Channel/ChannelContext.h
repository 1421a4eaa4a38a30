#pragma once

#include "rtc/src/Channel/ChannelListener.h"
#include "rtc/src/Channel/Units.h"

namespace Common::channel {

/// What the pieces of one channel share.
struct ChannelContext {
    Mode mode;
    /// Closing puts a deaf one in its place, so that the step under way can simply run to its end.
    ChannelListener* listener;
    /// Read once for each arrived packet and each pass of the run loop.
    Ticks now;
    Ticks aggregationDelay = 0;

    bool isRealtime() const { return mode == Mode::Realtime; }
};

} // namespace Common::channel
