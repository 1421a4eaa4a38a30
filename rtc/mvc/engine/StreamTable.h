#pragma once

#include "rtc/mvc/stream/MvcwStrm.h"

namespace rtc::mvc {

/// The open streams, by id.
class StreamTable {
public:
    static constexpr size_t Capacity = 160;

    explicit StreamTable(StreamServices services);

    /// The records that a new stream starts with.
    std::vector<MvcCdcCfg> GetSuptCdc() const;

    /// Takes the lowest free id.
    int Open(StreamTransport transport, bool suspend, MVC_STREAM_ID& id);
    int Close(MVC_STREAM_ID id);
    void closeAll();

    /// Null when there is none.
    MvcwStrm* find(MVC_STREAM_ID id) const;
    MvcwStrm* findByChannel(int channel) const;

    void SuspendAllStrm();
    /// A stream that fails to resume doesn't stop the others.
    void ResumeAllStrm();

    /// Of all streams since the last reset. With `reset`, those that still have their channel are not counted.
    TrafficTotals GetTotalTraffic(bool reset);

private:
    const StreamServices _services;
    const CodecTable _defaultCodecs;
    TrafficTotals _closedTraffic;
    /// A stream's id is its index + 1.
    std::array<std::unique_ptr<MvcwStrm>, Capacity> _streams;
};

} // namespace rtc::mvc
