#pragma once

#include "Common/Stream.h"
#include "rtc/src/Channel/Units.h"

#include <optional>
#include <vector>

namespace Common::channel {

/// Cuts long messages into packet bodies and, given a delay to wait for more, packs short ones together.
class ChannelFrag {
public:
    /// A body: `head`, which is valid until the next call, followed by `piece`.
    struct Body {
        Bytes head;
        Stream piece;
        int completedBytes; ///< the whole length of every message that ends in it
    };

    explicit ChannelFrag(Ticks aggregationDelay) : _delay(aggregationDelay) {}

    void setDelay(Ticks aggregationDelay) { _delay = aggregationDelay; }

    /// Takes the next message, once get() has nothing left.
    void put(const Stream& message, Ticks now);
    /// The next body of at most `maxPayload` bytes; nothing when the message is used up or waits for company.
    std::optional<Body> get(int maxPayload);
    /// The short messages that have waited long enough, once get() has nothing left.
    std::optional<Body> flush(Ticks now);

private:
    void aggregateRest();
    Body takeAggregate();

    Ticks _delay;
    Stream _rest;
    Ticks _putTime = 0;
    std::vector<uint8_t> _aggregate;
    int _aggregateCount = 0;
    /// Bytes in the aggregate or in earlier bodies that no body has reported as completed yet.
    int _uncompleted = 0;
    std::vector<uint8_t> _head;
};

} // namespace Common::channel
