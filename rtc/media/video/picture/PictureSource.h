#pragma once

#include "rtc/media/api/VideoObservers.h"
#include "rtc/media/devices/video/VideoSources.h"
#include "rtc/media/rtp/CallbackSlot.h"

namespace qivmme {

struct Picture {
    I420Frame frame;
    /// It shows a clipping that the peer has asked for and is yet to be told about.
    bool announcesClipping = false;
};

/// A point in the engine where pictures come out: a capture, a decoder, a played file. Any thread may use it. Listeners
/// run on the delivering thread with no lock held, and should only hand the picture on.
class PictureSource {
public:
    struct Listener {
        std::function<void(const Picture&)> onPicture;
        /// For a source whose video is coded already.
        std::function<void(rtc::ByteSpan unit, MdlVideoCaptureEncoder&)> onCodedUnit = {};
    };

    /// Its end waits for a call that is running. It may outlive the source.
    class Subscription {
    public:
        explicit Subscription(Listener listener) : _listener(std::move(listener)) { _slot->set(&_listener); }
        ~Subscription() { _slot->set(nullptr); }

    private:
        friend PictureSource;

        const Listener _listener;
        const std::shared_ptr<CallbackSlot<const Listener>> _slot = std::make_shared<CallbackSlot<const Listener>>();
    };

    [[nodiscard]] std::unique_ptr<Subscription> subscribe(Listener listener);
    void deliver(const Picture& picture);
    void deliver(rtc::ByteSpan unit, MdlVideoCaptureEncoder& description);
    /// No picture until one has been delivered.
    I420Frame last() const;

    /// For whoever records these pictures to run on them.
    CallbackSlot<ViEEffectFilter> recordFilter;

private:
    using Slots = std::vector<std::shared_ptr<CallbackSlot<const Listener>>>;

    Slots slots() const;

    mutable std::mutex _mutex;
    Slots _slots;
    I420Frame _last;
};

} // namespace qivmme
