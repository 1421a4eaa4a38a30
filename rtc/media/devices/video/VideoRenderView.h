#pragma once

#include "rtc/media/devices/video/I420Frame.h"

namespace qivmme {

/// How a picture is laid into a view of other proportions. It is never distorted.
enum class RenderMode { Fit = 0, Fill = 1 };

/// Where pictures are shown; the app's widget and the tests implement it. Its calls come one at a time, must be quick,
/// and must not call the device layer. Whoever destroys a view calls Mdl_VideoRenderStop first.
class VideoRenderView {
public:
    virtual ~VideoRenderView() = default;

    /// On the thread that made the picture.
    virtual void showFrame(const I420Frame& frame, RenderMode mode) = 0;
    /// The source of the picture shown has been taken away; on the thread that took it.
    virtual void clearFrame() {}
};

} // namespace qivmme
