#pragma once

#include "peers/room/RoomServer.h"
#include "rtc/media/devices/audio/TestSound.h"
#include "rtc/media/devices/video/MdlVideo.h"
#include "rtc/media/devices/video/VideoSources.h"
#include "rtc/src/client/App.h"
#include "rtc/src/client/ComponentStreams.h"
#include "tests/support/TempDir.h"
#include "tests/support/sound/Sound.h"

namespace support {

/// Counts the pictures of a render id that bear the stamp of the test camera "ann".
class PictureCounter final : qivmme::VideoRenderView {
public:
    explicit PictureCounter(const std::string& renderId);
    ~PictureCounter() override { Mdl_VideoRenderStop(this); }

    /// Waits for so many more pictures with different stamps whose width is in the range.
    [[nodiscard]] bool sees(int count, int minWidth = 0, int maxWidth = 4096);

private:
    void showFrame(const qivmme::I420Frame& frame, qivmme::RenderMode) override;

    std::mutex _mutex;
    std::vector<int> _widths;
    uint32_t _lastStamp = 0;
};

/// A source that has the camera's pictures, changed.
class FilteredCamera final : qivmme::VideoSourceSink {
public:
    static constexpr const char* Id = "filtered";

    explicit FilteredCamera(std::function<void(qivmme::I420Frame&)> filter) : _filter(std::move(filter)) {}

private:
    void onFrame(const qivmme::I420Frame& frame) override;

    const std::function<void(qivmme::I420Frame&)> _filter;
    const qivmme::VideoSourceSubscription _camera{MdlVideoFrontCamera, *this};
};

/// The room "r" in real time, on the real media components: Bob is the process's room client, and Ann a second one
/// beside it. The camera runs, the microphone is silent, and the loudspeaker is listened to.
class LiveMeeting {
public:
    class Guest : public vyx::RoomOperations {
    public:
        Guest(LiveMeeting& meeting, vyx::MediaStreams& streams, const std::string& id);
        ~Guest();
    };

    explicit LiveMeeting(uint32_t mode = 0);
    ~LiveMeeting();

    /// Makes a request of any client, and waits for its reply.
    void request(const std::function<void()>& call);
    /// Both join, and Ann sends her camera and her speech.
    void begin();
    /// Waits until the loudspeaker has played a second of Ann's speech from now on.
    [[nodiscard]] bool hearsAnn();
    void setFaults(const std::string& member, const peers::RoomFaults& faults);
    /// Of all that the clients have sent to the server, in bytes.
    size_t largestDatagram();
    /// The error events so far.
    std::vector<std::string> errors();

    const TempDir folder;
    const Sound speech = support::speech(6);
    vyx::App& bob = vyx::App::instance();
    std::optional<Guest> ann;

private:
    VyxEventCb eventCallback();
    VyxSendCb sender(const std::string& member, bool isSignal);
    void deliver(const std::stop_token& stop);

    vyx::ComponentStreams _annsStreams;
    std::atomic<int> _replies = 0;
    std::mutex _mutex;
    peers::RoomServer _server;
    size_t _largestDatagram = 0;
    std::vector<std::string> _errors;
    Sound _played;
    qivmme::TestSound _sound;
    std::jthread _deliverer;
};

} // namespace support
