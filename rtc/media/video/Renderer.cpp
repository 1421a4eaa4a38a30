#include "rtc/media/video/Renderer.h"

namespace qivmme {

void Renderer::remove() {
    stop();
    _added = false;
}

bool Renderer::start() {
    if (_added && !_subscription) {
        _state.lock()->started = true;
        _subscription = _source.subscribe({[this](const Picture& picture) { show(picture.frame); }});
    }
    return _added;
}

void Renderer::stop() {
    _subscription.reset();
    const auto state = _state.lock();
    state->started = false;
    state->format = {};
    state->frames = 0;
}

void Renderer::show(const I420Frame& frame) {
    const Format format{frame.width(), frame.height(), frame.rotation, frame.backCamera};
    std::string name;
    bool changed = false;
    {
        const auto state = _state.lock();
        name = state->name;
        changed = std::exchange(state->format, format) != format;
        ++state->frames;
    }
    if (changed && _observer)
        _observer->call([&](ViERenderObserver& observer) {
            observer.onRenderFormat(_id, format.width, format.height, format.rotation, format.backCamera);
        });
    renderFrame(name, frame);
}

void Renderer::reportFrameRate() {
    const int frames = std::exchange(_state.lock()->frames, 0);
    const bool started = _state.lock()->started;
    if (started && _observer)
        _observer->call([&](ViERenderObserver& observer) { observer.onRenderFrameRate(_id, frames); });
}

} // namespace qivmme
