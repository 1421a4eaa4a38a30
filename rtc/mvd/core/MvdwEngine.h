#pragma once

#include "rtc/mvd/core/Cameras.h"
#include "rtc/mvd/core/MediaFiles.h"
#include "rtc/mvd/stream/MvdStream.h"

namespace rtc::mvd {

/// The video component between its start and its stop: the media engine, the streams on it, and what they share. It has
/// no lock of its own; its user and its task hold the module's.
class MvdwEngine {
public:
    struct LocalAddress {
        std::string_view ip;
        uint16_t port = 0;
    };

    MvdwEngine(std::unique_ptr<qivmme::VideoEngine> engine, const ModuleTask& task);
    /// Closes the streams that are still open.
    ~MvdwEngine();

    /// A deferred stream, and any that is opened while all are suspended, gets its channel from ResumeAllStrm.
    int Open(LocalAddress address, bool defer, MVD_STREAM_ID& id);
    int Open(SendCallback send, bool defer, MVD_STREAM_ID& id);
    int Close(MVD_STREAM_ID id);

    /// Deletes every stream's channel, and keeps its settings.
    int SuspendAllStrm();
    int ResumeAllStrm();

    int RelayAttach(MVD_STREAM_ID to, MVD_STREAM_ID from, uint8_t type);

    /// The bytes on the wire since the start or the last reset, of which the open streams' are neither given nor reset
    /// with `reset`.
    TrafficTotals GetTotalTraffic(bool reset);

    const StreamTable& streams() const { return _streams; }
    EventListeners& listeners() { return _listeners; }
    const CodecCatalog& codecs() const { return _codecs; }
    Cameras cameras() const { return Cameras(_vie.capture); }
    MediaFiles& files() { return _files; }
    RecordingOptions& recordingOptions() { return _recordingOptions; }
    VoiceLink& voice() { return _voice; }

private:
    int open(SendCallback send, std::optional<LocalAddress> address, bool defer, MVD_STREAM_ID& id);

    std::unique_ptr<qivmme::VideoEngine> _engine;
    const Vie _vie;
    const CodecCatalog _codecs;
    VoiceLink _voice;
    EventListeners _listeners;
    StreamTable _streams;
    Notifications _notifications;
    CaptureTable _captures;
    MediaFiles _files;
    RecordingOptions _recordingOptions;
    /// Of the channels that have been deleted.
    TrafficTotals _pastTraffic;
    const StreamContext _context;
    bool _allSuspended = false;
};

} // namespace rtc::mvd
