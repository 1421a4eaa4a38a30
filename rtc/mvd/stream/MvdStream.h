#pragma once

#include "rtc/mvd/core/Notifications.h"
#include "rtc/mvd/stream/RenderWatch.h"
#include "rtc/mvd/stream/StreamEncoder.h"
#include "rtc/mvd/stream/StreamFeedback.h"
#include "rtc/mvd/stream/StreamFiles.h"
#include "rtc/mvd/stream/StreamNetwork.h"

namespace rtc::mvd {

/// Bytes on the wire.
struct TrafficTotals {
    uint64_t sent = 0;
    uint64_t received = 0;
};

/// What the component gives each of its streams.
struct StreamContext {
    const Vie& vie;
    ModuleTask task;
    const CodecCatalog& codecs;
    const EventListeners& listeners;
    Notifications& observer;
    CaptureTable& captures;
    VoiceLink& voice;
    const RecordingOptions& recordingOptions;
    TrafficTotals& pastTraffic;
};

/// One video stream. This class is its life: the engine channel that it has unless it is suspended, starting and
/// stopping, sending and receiving, and the report of every second. Its settings are made through its parts.
class MvdStream : public std::enable_shared_from_this<MvdStream> {
public:
    /// It begins suspended.
    MvdStream(MVD_STREAM_ID id, SendCallback send, const StreamContext& context);

    MVD_STREAM_ID id() const { return _state.id; }
    int channel() const { return _state.channel; }
    const StreamState& state() const { return _state; }

    StreamCodecs& codecs() { return _codecs; }
    StreamEncoder& encoder() { return _encoder; }
    StreamNetwork& network() { return _network; }
    StreamFeedback& feedback() { return _feedback; }
    RemoteImageControl& imageControl() { return _imageControl; }
    StreamSources& sources() { return _sources; }
    StreamFiles& files() { return _files; }
    StreamStatistics& statistics() { return _state.statistics; }

    /// Makes the channel of a new stream.
    int StrmOpen();
    /// Afterwards it holds nothing of the engine's, and raises no event.
    void Close();
    int SuspendStrm();
    int ResumeStrm();

    int ProcStart();
    int ProcStop();
    int TptSetSend(bool on);
    int TptSetRecv(bool on);

    /// -1 on failure.
    int SetUniqueName(std::string_view name);
    const std::string& GetUniqueName() const { return _uniqueName; }
    int SetAudioSync(uint32_t voiceStream);
    int CaptureDetach();
    int RicSetRtpExt(uint8_t requestType);

    int GetSessionReport(MvdSessionReport& report) const;
    TrafficStatistics GetTrafficStatistics() const;
    /// What the present channel has carried.
    void addTrafficTo(TrafficTotals& totals) const;

    /// On the module's task. A listener may have closed the stream when one of these returns.
    void raise(MvdEvnt event) const;
    void onIncomingRate(int frameRate, int kbps);
    void onRenderFrameRate(int frameRate);
    void onKeyFrameWanted();
    void onNothingDecoded();

private:
    int restoreSettings(bool restart);
    void keepReferenceRate() const;
    void stopTransport();
    int startSending();
    int stopSending();
    int startReceiving();
    int stopReceiving();
    void report();
    qivmme::VideoDataCounters totalCounters() const;

    const StreamContext& _context;
    const Vie& _vie;
    StreamState _state;
    StreamCodecs _codecs;
    StreamEncoder _encoder;
    StreamNetwork _network;
    StreamFeedback _feedback;
    RemoteImageControl _imageControl;
    StreamSources _sources;
    StreamFiles _files;

    bool _sendWanted = true;
    bool _receiveWanted = true;
    bool _closed = false;
    std::string _uniqueName;
    /// 0 for none.
    uint32_t _voiceStream = 0;
    RenderWatch _renderWatch;
    ModuleTimer _reportTimer;
};

} // namespace rtc::mvd
