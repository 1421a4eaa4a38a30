#pragma once

#include "rtc/media/devices/video/MdlVideo.h"

#include <mutex>

namespace qivmme {

/// A started view that shows one render id and remembers what it was given.
class RecordingView : public VideoRenderView {
public:
    explicit RecordingView(std::string_view renderId) {
        Mdl_VideoRenderStart(this, 0);
        Mdl_VideoRenderAdd(this, renderId, 0, 1);
    }
    ~RecordingView() override { Mdl_VideoRenderStop(this); }

    I420Frame shown() const {
        const std::lock_guard lock(_mutex);
        return _shown;
    }

    void showFrame(const I420Frame& frame, RenderMode) override {
        const std::lock_guard lock(_mutex);
        _shown = frame;
    }
    void clearFrame() override { showFrame({}, RenderMode::Fill); }

private:
    mutable std::mutex _mutex;
    I420Frame _shown;
};

} // namespace qivmme
