#pragma once

#include "rtc/media/api/VideoObservers.h"

namespace qivmme {

/// Hands the pictures of a channel, a capture or a played file to the device layer. Where and how large they are drawn
/// is decided there, by name.
class ViERender {
public:
    virtual ~ViERender() = default;

    virtual int AddRenderer(int id) = 0;
    virtual int RemoveRenderer(int id) = 0;
    virtual int StartRender(int id) = 0;
    virtual int StopRender(int id) = 0;
    /// The name may be set before the renderer is added, and change while it runs.
    virtual int SetRenderUniqueId(int id, std::string_view name) = 0;
    virtual int RegisterRenderObserver(int channel, ViERenderObserver& observer) = 0;
};

} // namespace qivmme
