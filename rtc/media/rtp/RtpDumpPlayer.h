#pragma once

#include "rtc/media/rtp/RtpDump.h"

namespace qivmme::rtp {

/// Gives the packets of a dump at the pace at which they were recorded, the first one at once.
class RtpDumpPlayer {
public:
    RtpDumpPlayer(RtpDumpReader reader, int64_t nowMs)
        : _reader(std::move(reader)), _next(_reader.next()), _startMs(nowMs - (_next ? _next->offsetMs : 0)) {}

    /// The next packet, if it is due.
    std::optional<rtc::Bytes> poll(int64_t nowMs) {
        if (!_next || nowMs - _startMs < _next->offsetMs)
            return {};
        rtc::Bytes packet = std::move(_next->packet);
        _next = _reader.next();
        return packet;
    }

private:
    RtpDumpReader _reader;
    std::optional<RtpDumpReader::Record> _next;
    int64_t _startMs;
};

} // namespace qivmme::rtp
