#pragma once

#include "rtc/media/api/ViECapture.h"
#include "rtc/media/video/Renderer.h"

#include <optional>

namespace qivmme {

/// A source of the device layer, or the application's own pictures, as channels get it: clipped, turned, and counted.
class Capture final : public ViEExternalCapture, private VideoSourceSink {
public:
    /// Without a name it takes pictures through IncomingFrame only.
    Capture(int id, std::string name) : _id(id), _name(std::move(name)) {}
    ~Capture() override { stop(); }

    const std::string& name() const { return _name; }
    PictureSource& pictures() { return _pictures; }
    Renderer& renderer() { return _renderer; }
    CallbackSlot<ViECaptureObserver>& observer() { return _observer; }

    /// False when it is started already.
    bool start();
    /// No picture comes out afterwards.
    void stop();
    /// Gives the clipping as corrected.
    Clipping setClipping(Clipping clipping, bool announce);
    void setRotation(int degrees) { _state.lock()->rotation = degrees; }

    int IncomingFrame(rtc::ByteSpan frame, int width, int height, RawVideoType type, int64_t captureTimeMs) override;

private:
    struct State {
        Clipping clipping;
        bool announcesClipping = false;
        int rotation = 0;
        std::pair<int, int> size;
        /// The frames since the last report, and when that was.
        int frames = 0;
        std::optional<int64_t> countedSinceMs;
    };

    void onFrame(const I420Frame& frame) override;
    void onCodedUnit(rtc::ByteSpan unit, int width, int height, MdlVideoCaptureEncoder& description) override;
    void count(int width, int height);

    const int _id;
    const std::string _name;
    Guarded<State> _state;
    PictureSource _pictures;
    Renderer _renderer{_id, _pictures};
    CallbackSlot<ViECaptureObserver> _observer;
    /// Set while it is started.
    CallbackSlot<Capture> _input;
    std::optional<VideoSourceSubscription> _subscription;
};

} // namespace qivmme
