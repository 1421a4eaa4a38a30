#include "rtc/mvc/engine/StreamTable.h"

#include "rtc/mme/common/Addresses.h"

#include <algorithm>
#include <utility>

namespace rtc::mvc {

StreamTable::StreamTable(StreamServices services)
    : _services(std::move(services)), _defaultCodecs(defaultCodecs(_services.engine.codec())) {}

std::vector<MvcCdcCfg> StreamTable::GetSuptCdc() const {
    std::vector<MvcCdcCfg> codecs;
    for (const MvcwCdcEntry& entry : _defaultCodecs)
        codecs.push_back(entry.codec);
    return codecs;
}

int StreamTable::Open(StreamTransport transport, bool suspend, MVC_STREAM_ID& id) {
    const auto* local = std::get_if<LocalAddress>(&transport);
    if (local && !checkIp(mvcLog, local->ip))
        return ZOS_FAILED;
    const auto slot = std::ranges::find_if(_streams, [](const auto& stream) { return !stream; });
    if (slot == _streams.end())
        return refuse("get stream.");
    if (!local || suspend)
        mvcLog.info("OpenX bSuspend = %d", suspend);

    const auto freeId = MVC_STREAM_ID(slot - _streams.begin() + 1);
    auto stream = std::make_unique<MvcwStrm>(freeId, std::move(transport), _defaultCodecs, _services, _closedTraffic);
    if (!suspend && failed(stream->StrmOpen(), "StrmOpen"))
        return ZOS_FAILED;
    *slot = std::move(stream);
    id = freeId;
    return ZOS_OK;
}

int StreamTable::Close(MVC_STREAM_ID id) {
    const MvcwStrm* stream = find(id);
    if (!stream)
        return refuse("invalid id.");
    if (stream->channel().isLive())
        mvcLog.info("%s deleted channel <%d>.", __func__, stream->channel().number);
    else
        mvcLog.info("%s deleted suspended channel.", __func__);
    _streams[id - 1].reset();
    return ZOS_OK;
}

void StreamTable::closeAll() {
    for (auto& stream : _streams)
        stream.reset();
}

MvcwStrm* StreamTable::find(MVC_STREAM_ID id) const {
    return id >= 1 && id <= Capacity ? _streams[id - 1].get() : nullptr;
}

MvcwStrm* StreamTable::findByChannel(int channel) const {
    const auto found = std::ranges::find_if(_streams, [&](const auto& stream) {
        return stream && stream->channel().isLive() && stream->channel().number == channel;
    });
    return found == _streams.end() ? nullptr : found->get();
}

void StreamTable::SuspendAllStrm() {
    for (const auto& stream : _streams) {
        if (stream)
            stream->StrmClose();
    }
}

void StreamTable::ResumeAllStrm() {
    for (const auto& stream : _streams) {
        if (stream && !stream->channel().isLive())
            stream->ResumeStrm();
    }
}

TrafficTotals StreamTable::GetTotalTraffic(bool reset) {
    if (reset)
        return std::exchange(_closedTraffic, {});
    TrafficTotals totals = _closedTraffic;
    for (const auto& stream : _streams) {
        if (const auto counters = stream ? stream->channel().counters() : std::nullopt)
            totals.add(*counters);
    }
    return totals;
}

} // namespace rtc::mvc
