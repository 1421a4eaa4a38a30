#include "rtc/src/Channel/ChannelDefrag.h"

#include "rtc/src/Channel/ChannelPacket.h"
#include "rtc/src/Channel/Segments.h"

#include <utility>

namespace Common::channel {

ChannelDefrag::Result ChannelDefrag::get(Stream& body, Stream& message) {
    if (body.empty())
        return Result::NeedsMore;

    const uint8_t marker = body.bytes()[0];
    int length = body.size() - 1;
    if (marker >= ContinuedFragment) {
        body.cutHead(1);
    } else {
        length = body.size() >= WordSize ? fromWord(body.bytes()) : 0;
        body.cutHead(WordSize);
        if (length == 0 || length > body.size())
            return Result::Malformed;
    }
    if (_partial.size() + length > DATA_MAX_SIZE)
        return Result::Malformed;

    if (_partial.empty())
        _partial = body.slice(0, length);
    else if (length == body.size())
        _partial += body;
    else
        _partial.putTail(body, 0, length);
    body.cutHead(length);
    if (marker == ContinuedFragment)
        return Result::NeedsMore;
    message = std::exchange(_partial, {});
    return Result::Message;
}

} // namespace Common::channel
