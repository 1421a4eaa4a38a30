#pragma once

#include "Common/Stream.h"

namespace Common::channel {

/// Puts messages together again from the bodies of data packets, taken in order.
class ChannelDefrag {
public:
    enum class Result { Message, NeedsMore, Malformed };

    /// Takes the next segment off the front of `body`.
    Result get(Stream& body, Stream& message);

private:
    Stream _partial;
};

} // namespace Common::channel
