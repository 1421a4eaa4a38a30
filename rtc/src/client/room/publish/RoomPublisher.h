#pragma once

#include "rtc/src/client/room/media/RoomChannels.h"
#include "rtc/src/client/room/publish/PushClock.h"
#include "rtc/src/client/rtmp/RtmpSender.h"
#include "rtc/src/toolbox/Stopwatch.h"

namespace vyx {

/// Pushes a room to an RTMP server, or records it to a file: the mixed sound, and one picture composed of those that we
/// have subscribed to. The caller's operations only note a wish, which the next step carries out; they give 0 or -1.
class RoomPublisher {
public:
    RoomPublisher(RoomState& state, RoomChannels& channels)
        : _state(state), _streams(state.services.streams), _channels(channels) {}

    /// The picture's size (0 to 3) and layout (1 to 3). Refused during a push or a recording.
    int setDeliverParams(int layer, int mode);
    /// An address that can't be reached isn't tried again until the push is stopped; a connection that breaks is.
    int startPush(const std::string& url);
    int stopPush();
    /// While it records, no push is connected.
    int startRecord(const std::string& path, bool audio, bool video);
    int stopRecord();

    /// Every 30 ms, on the client's task. It takes a step every two seconds.
    void process();
    /// Ends the push and the recording for good.
    void close();

    struct Streams {
        StreamId audio = 0;
        StreamId video = 0;
    };

    /// Nothing unless that is the address of the push.
    std::optional<Streams> streamsOf(const std::string& url) const;

private:
    struct Recording {
        std::string path;
        bool audio = false;
        bool video = false;
    };

    void rtmpStep();
    void connectRtmp();
    void openPublishChannels(bool audio, bool video);
    void onStartFileRec();
    void stopRecording();
    void closePublishChannels();
    void setConnection(std::unique_ptr<RtmpSender> connection);
    bool isConnected() const { return _connection && _connection->state() == RtmpSender::State::Connected; }
    DeliverLayersProfile picture() const;
    int sendRtmpData(bool isVideo, rtc::ByteSpan data, uint32_t timestamp, bool endsFrame);

    RoomState& _state;
    MediaStreams& _streams;
    RoomChannels& _channels;

    /// Comes before the channels' lock, and is held while streams are opened and closed.
    mutable std::mutex _mutex;
    bool _closed = false;
    std::optional<std::string> _url;
    std::optional<Recording> _recording;
    bool _recordsSoundAlone = false;
    std::optional<int> _deliverLayer;
    int _deliverMode = -1;
    Streams _open;
    bool _connectionIsFed = false;
    std::optional<rtc::Stopwatch> _sinceStep;
    std::vector<const char*> _failures;

    /// For the encoders' threads, which never take the other. The connection is replaced under both.
    std::mutex _connectionMutex;
    std::unique_ptr<RtmpSender> _connection;
    bool _hasKeyFrame = false;
    PushClock _clock;
};

} // namespace vyx
