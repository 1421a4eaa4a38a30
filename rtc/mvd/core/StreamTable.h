#pragma once

#include "rtc/mvd/MvdTypes.h"

#include <map>
#include <memory>

namespace rtc::mvd {

class MvdStream;

/// The open streams. They are handed out as shared pointers, because an event's listener may close the very stream
/// that is being worked on.
class StreamTable {
public:
    using Stream = std::shared_ptr<MvdStream>;

    /// The lowest; MVD_STREAM_NONE when all are taken.
    MVD_STREAM_ID freeId() const;
    void add(Stream stream);
    void remove(MVD_STREAM_ID id) { _streams.erase(id); }

    /// Null when there is none.
    Stream byId(MVD_STREAM_ID id) const;
    Stream byChannel(int channel) const;
    /// The first that has this source attached and is not suspended.
    Stream byCapture(int captureId) const;
    Stream first() const;
    /// In the order of their ids.
    std::vector<Stream> all() const;

private:
    std::map<MVD_STREAM_ID, Stream> _streams;
};

} // namespace rtc::mvd
