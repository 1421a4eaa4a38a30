#pragma once

#include "rtc/media/devices/video/I420Frame.h"

#include <map>
#include <optional>

namespace qivmme {

/// Merges the pictures of several sources into one on a grey ground: the main source in focus, or without one the
/// others in a grid of square tiles. Only what is new is drawn again. It has no lock.
class Compositor {
public:
    enum Layout { FocusOnly = 2, Strip = 3, PictureInPicture = 4 };
    static constexpr int MaxTiles = 16;

    static bool isLayout(int layoutMode) { return layoutMode >= FocusOnly && layoutMode <= PictureInPicture; }
    void configure(Layout layout, int width, int height);

    /// A second main source is ignored while there is one.
    void ConnectSource(int id, bool main);
    void DisconnectSource(int id);
    bool hasSources() const { return _mainSourceId || !_sources.empty(); }
    void put(int id, const I420Frame& frame);

    /// Only after `configure`. Its capture time is `nowMs`, or just after that of the last one.
    I420Frame MergeFrame(int64_t nowMs);

private:
    struct Slot {
        I420Frame frame;
        bool isNew = false;
    };
    struct Area {
        int left = 0;
        int top = 0;
        int width = 0;
        int height = 0;
    };

    int tileSide() const { return _merged.height() / 6 & ~1; }
    Area focusArea() const;
    void fillGrey();
    void drawFocus();
    void drawStrip();
    void drawGrid();
    void drawTile(Slot& slot, int left, int top, int side);

    Layout _layout = FocusOnly;
    I420Frame _merged;
    std::optional<int> _mainSourceId;
    Slot _main;
    std::map<int, Slot> _sources;
    bool _focusActive = false;
    bool _layoutDirty = false;
    Area _focus;
};

} // namespace qivmme
