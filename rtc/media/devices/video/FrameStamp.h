#pragma once

#include "rtc/media/devices/video/I420Frame.h"

#include <string_view>

namespace qivmme {

/// What the test camera writes into each picture, as a framed grid of dark and light cells: whose picture it is, and
/// when it was taken. It can be read after coding, after scaling down to 160x90, and wherever it lies in a composed
/// picture. Its time is the machine's real monotonic clock, which all processes share and no test moves.
struct FrameStamp {
    /// The time starts again after this many milliseconds, about two minutes.
    static constexpr uint32_t Period = 1U << 17;
    /// With the frame, in cells.
    static constexpr int Columns = 7;
    static constexpr int Rows = 11;

    uint16_t owner = 0;
    uint32_t timeMs = 0;

    static FrameStamp now(std::string_view name);
    /// Every stamp in the picture, from the top down.
    static std::vector<FrameStamp> findAll(const I420Frame& frame);

    /// Whether it comes from the camera "test:<name>".
    bool isOf(std::string_view name) const;
    /// How long ago it was made.
    int ageMs() const;

    /// Draws it with its top left corner there, if it fits. What lies around it must be light.
    void draw(I420Frame& frame, int left, int top, int cellSize) const;

    bool operator==(const FrameStamp&) const = default;
};

} // namespace qivmme
