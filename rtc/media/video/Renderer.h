#pragma once

#include "rtc/media/video/Guarded.h"
#include "rtc/media/video/picture/PictureSource.h"

#include <utility>

namespace qivmme {

/// Hands the pictures of one source to the device layer under a name. Its switches are for one thread at a time.
class Renderer {
public:
    /// `observer` may be null. It and the source outlive the renderer.
    Renderer(int id, PictureSource& source, CallbackSlot<ViERenderObserver>* observer = nullptr)
        : _id(id), _source(source), _observer(observer) {}

    /// False when it has been added before.
    bool add() { return !std::exchange(_added, true); }
    void remove();
    /// False unless it has been added.
    bool start();
    /// No picture is shown afterwards.
    void stop();
    void setName(std::string_view name) { _state.lock()->name = name; }

    /// To be called once a second, by any thread.
    void reportFrameRate();

private:
    struct Format {
        int width = 0;
        int height = 0;
        int rotation = 0;
        bool backCamera = false;

        bool operator==(const Format&) const = default;
    };
    struct State {
        std::string name;
        bool started = false;
        Format format;
        int frames = 0;
    };

    void show(const I420Frame& frame);

    const int _id;
    PictureSource& _source;
    CallbackSlot<ViERenderObserver>* const _observer;
    bool _added = false;
    Guarded<State> _state;
    std::unique_ptr<PictureSource::Subscription> _subscription;
};

} // namespace qivmme
