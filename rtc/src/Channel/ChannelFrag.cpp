#include "rtc/src/Channel/ChannelFrag.h"

#include "rtc/src/Channel/ChannelPacket.h"
#include "rtc/src/Channel/Segments.h"

#include <utility>

namespace Common::channel {
namespace {

/// A body with less room than this is not worth waiting for.
constexpr int AggregationMargin = 128;

} // namespace

void ChannelFrag::put(const Stream& message, Ticks now) {
    _rest = message;
    _putTime = now;
}

std::optional<ChannelFrag::Body> ChannelFrag::get(int maxPayload) {
    if (_rest.empty())
        return std::nullopt;
    const int free = maxPayload - static_cast<int>(_aggregate.size());
    if (_delay != 0 && _rest.size() < free - AggregationMargin) {
        aggregateRest();
        return std::nullopt;
    }

    Body body = takeAggregate();
    // The payload may have shrunk with the pace while the aggregate was waiting.
    if (const int room = free - 1; room >= 1) {
        body.piece = _rest.size() <= room ? _rest : _rest.slice(0, room);
        _rest.cutHead(room);
        _uncompleted += body.piece.size();
        if (_rest.empty())
            body.completedBytes += std::exchange(_uncompleted, 0);
        _head.push_back(_rest.empty() ? FinalFragment : ContinuedFragment);
        body.head = _head;
    }
    return body;
}

std::optional<ChannelFrag::Body> ChannelFrag::flush(Ticks now) {
    if (_aggregate.empty() || now - _putTime < _delay)
        return std::nullopt;
    if (_aggregateCount == 1) {
        _aggregate.erase(_aggregate.begin());
        _aggregate.front() = FinalFragment;
    }
    return takeAggregate();
}

void ChannelFrag::aggregateRest() {
    const Stream message = std::exchange(_rest, {});
    const Word length = toWord(message.size());
    _aggregate.insert(_aggregate.end(), length.begin(), length.end());
    _aggregate.insert(_aggregate.end(), message.bytes().begin(), message.bytes().end());
    ++_aggregateCount;
    _uncompleted += message.size();
}

ChannelFrag::Body ChannelFrag::takeAggregate() {
    _head.swap(_aggregate);
    _aggregate.clear();
    _aggregateCount = 0;
    return {_head, {}, _head.empty() ? 0 : std::exchange(_uncompleted, 0)};
}

} // namespace Common::channel
