#pragma once

#include "rtc/media/video/ChannelObservers.h"
#include "rtc/media/video/picture/Compositor.h"
#include "rtc/media/video/picture/Enhancement.h"
#include "rtc/media/video/send/CodedInput.h"
#include "rtc/media/video/send/EncodeStage.h"

namespace qivmme {

/// The sending half of a channel. Sources only leave their pictures here; its thread, which runs while the channel
/// sends, encodes the newest one, or composes one from all sources at the codec's frame rate. Any thread may call it,
/// but `start` and `stop` one at a time.
class ViEEncoder {
public:
    ViEEncoder(int channel, VideoLink& link, ChannelObservers& observers)
        : _channel(channel), _link(link), _observers(observers), _stage(channel, link) {}
    ~ViEEncoder() { stop(); }

    /// False when it runs already. Throws std::system_error when the system has no thread for it.
    bool start();
    /// Nothing is sent afterwards.
    void stop();

    /// The codec is valid.
    void setCodec(const VideoCodec& codec, bool newChoice);
    /// Runs `use(EncodeStage&)` under the encoder's lock.
    template <class Use>
    auto withStage(Use&& use) {
        const std::lock_guard lock(_mutex);
        return use(_stage);
    }

    void ConnectSource(int id, bool main);
    void DisconnectSource(int id);
    void storePicture(int sourceId, const Picture& picture);
    void deliverCoded(rtc::ByteSpan unit, MdlVideoCaptureEncoder& description);
    /// The pictures as they go into the codec.
    PictureSource& pictures() { return _pictures; }

    void onFeedback(const rtp::Feedback& feedback);
    /// To be called once a second.
    void report();

private:
    /// What the encoder observer has last been told.
    struct Announced {
        int width = 0;
        int height = 0;
        uint32_t levels = 0;

        bool operator==(const Announced&) const = default;
    };

    void ChannelEncodeProcess();
    bool isComposing() const;
    void restartSchedule();
    /// Waits for the next tick or for a change, and gives a picture when one was due.
    std::optional<Picture> composeWhenDue(std::unique_lock<std::mutex>& lock);
    void encodePicture(Picture picture);
    void announce(const LayeredEncoder::Settings& settings);
    void send(const std::vector<EncodedFrame>& frames, int qp);

    const int _channel;
    VideoLink& _link;
    ChannelObservers& _observers;
    PictureSource _pictures;

    std::mutex _mutex;
    std::condition_variable _changed;
    bool _running = false;
    EncodeStage _stage;
    std::optional<Picture> _waitingPicture;
    CodedInput _codedInput;
    /// For each picture of a coded source, its layers' frames.
    std::vector<std::vector<EncodedFrame>> _waitingCoded;
    Compositor _compositor;
    int64_t _startTime = 0;
    int64_t _frameCount = 0;
    int64_t _lastCatchUpLog = 0;
    /// Its frame rate, like `_bytes`, is a count since the last report.
    EncoderStatistics _statistics;
    size_t _bytes = 0;

    // Only the thread uses these.
    BrightnessEnhancer _brightness;
    LayeredEncoder _layers;
    Announced _announced;
    std::thread _thread;
};

} // namespace qivmme
