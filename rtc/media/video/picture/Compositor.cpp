#include "rtc/media/video/picture/Compositor.h"

#include "rtc/media/api/Trace.h"

#include <algorithm>
#include <utility>

namespace qivmme {
namespace {

constexpr uint8_t Grey = 128;

struct Grid {
    int columns = 1;
    int rows = 1;
    int side = 0;
};

/// The grid that gives `count` square tiles the most room.
Grid largestGrid(int count, int width, int height) {
    Grid best;
    for (int columns = 1; columns <= count; ++columns) {
        const int rows = (count + columns - 1) / columns;
        if (const int side = std::min(width / columns, height / rows) & ~1; side > best.side)
            best = {columns, rows, side};
    }
    return best;
}

} // namespace

void Compositor::configure(Layout layout, int width, int height) {
    const int64_t lastTimeMs = _merged.captureTimeMs;
    _layout = layout;
    _merged = I420Frame(width, height);
    _merged.captureTimeMs = lastTimeMs;
    _layoutDirty = true;
}

void Compositor::ConnectSource(int id, bool main) {
    if (main)
        _mainSourceId = _mainSourceId.value_or(id);
    else
        _layoutDirty |= _sources.try_emplace(id).second;
}

void Compositor::DisconnectSource(int id) {
    if (id == _mainSourceId) {
        _mainSourceId.reset();
        _main = {};
    }
    _layoutDirty |= _sources.erase(id) != 0;
}

void Compositor::put(int id, const I420Frame& frame) {
    if (id == _mainSourceId)
        _main = {frame, true};
    else if (const auto source = _sources.find(id); source != _sources.end())
        source->second = {frame, true};
}

I420Frame Compositor::MergeFrame(int64_t nowMs) {
    const bool hasFocus = static_cast<bool>(_main.frame);
    if (std::exchange(_focusActive, hasFocus) != hasFocus || _layoutDirty)
        fillGrey();
    _layoutDirty = false;

    if (!_focusActive) {
        drawGrid();
    } else {
        if (_main.isNew)
            drawFocus();
        if (_layout == Strip)
            drawStrip();
        else if (_layout == PictureInPicture && !_sources.empty())
            drawTile(_sources.begin()->second, _focus.left + _focus.width - tileSide(),
                     _focus.top + _focus.height - tileSide(), tileSide());
    }
    _merged.captureTimeMs = std::max(nowMs, _merged.captureTimeMs + 1);
    return _merged;
}

void Compositor::fillGrey() {
    Trace::add(TraceStateInfo, TraceModule::Video, -1, "SetMergedFrameBufferToGrey()");
    std::fill_n(_merged.edit().y, _merged.bytes().size(), Grey);
    _main.isNew = true;
    for (auto& [id, slot] : _sources)
        slot.isNew = true;
}

Compositor::Area Compositor::focusArea() const {
    const int width = _merged.width();
    const int height = _merged.height() - (_layout == Strip ? tileSide() : 0);
    const int mainWidth = _main.frame.width();
    const int mainHeight = _main.frame.height();
    Area area = mainHeight * width < height * mainWidth
                    ? Area{0, 0, width & ~7, (width * mainHeight / mainWidth) & ~1}
                    : Area{0, 0, (height * mainWidth / mainHeight) & ~7, height & ~1};
    if (area.width < width)
        area.left = (width - area.width) / 2 & ~1;
    else
        area.top = (_merged.height() - area.height) / 2 & ~1;
    return area;
}

void Compositor::drawFocus() {
    _main.frame = _main.frame.upright();
    const Area area = focusArea();
    if (area.width < 1 || area.height < 1) {
        Trace::add(TraceError, TraceModule::Video, -1, "Could not set target frame size for merge");
        return;
    }
    if (area.width != _focus.width || area.height != _focus.height)
        fillGrey();
    _focus = area;
    _merged.paste(_main.frame.scaled(area.width, area.height), area.left, area.top);
    _main.isNew = false;
    // The tiles may lie on the focus, and would flicker if they waited for a new picture of their own.
    for (auto& [id, slot] : _sources)
        slot.isNew = true;
}

void Compositor::drawStrip() {
    const int side = tileSide();
    const int top = std::min(_focus.top + _focus.height, _merged.height() - side);
    int position = 0;
    for (auto& [id, slot] : _sources) {
        if (position == MaxTiles || (position + 1) * side > _focus.width)
            break;
        drawTile(slot, _focus.left + position++ * side, top, side);
    }
}

void Compositor::drawGrid() {
    const int count = std::min(static_cast<int>(_sources.size()), MaxTiles);
    const auto [columns, rows, side] = largestGrid(count, _merged.width(), _merged.height());
    auto source = _sources.begin();
    for (int i = 0; i < count; ++i, ++source) {
        const int row = i / columns;
        const int inRow = row == rows - 1 ? count - columns * row : columns;
        drawTile(source->second, i % columns * side + (_merged.width() - inRow * side) / 2,
                 row * side + (_merged.height() - rows * side) / 2, side);
    }
}

void Compositor::drawTile(Slot& slot, int left, int top, int side) {
    if (std::exchange(slot.isNew, false) && slot.frame && side > 0)
        _merged.paste(slot.frame.upright().filling(side, side), std::max(left, 0) & ~1, std::max(top, 0) & ~1);
}

} // namespace qivmme
