#include "rtc/mvd/core/StreamTable.h"

#include "rtc/mvd/stream/MvdStream.h"

namespace rtc::mvd {
namespace {

constexpr MVD_STREAM_ID MaxStreams = 160;

} // namespace

MVD_STREAM_ID StreamTable::freeId() const {
    for (MVD_STREAM_ID id = 1; id <= MaxStreams; ++id)
        if (!_streams.contains(id))
            return id;
    return MVD_STREAM_NONE;
}

void StreamTable::add(Stream stream) {
    const MVD_STREAM_ID id = stream->id();
    _streams[id] = std::move(stream);
}

StreamTable::Stream StreamTable::byId(MVD_STREAM_ID id) const {
    const auto found = _streams.find(id);
    return found == _streams.end() ? nullptr : found->second;
}

StreamTable::Stream StreamTable::byChannel(int channel) const {
    for (const auto& [id, stream] : _streams)
        if (stream->channel() == channel)
            return stream;
    return nullptr;
}

StreamTable::Stream StreamTable::byCapture(int captureId) const {
    for (const auto& [id, stream] : _streams)
        if (stream->channel() != NoChannel && stream->sources().captureId() == captureId)
            return stream;
    return nullptr;
}

StreamTable::Stream StreamTable::first() const {
    return _streams.empty() ? nullptr : _streams.begin()->second;
}

std::vector<StreamTable::Stream> StreamTable::all() const {
    std::vector<Stream> streams;
    for (const auto& [id, stream] : _streams)
        streams.push_back(stream);
    return streams;
}

} // namespace rtc::mvd
