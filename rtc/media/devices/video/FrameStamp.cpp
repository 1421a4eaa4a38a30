#include "rtc/media/devices/video/FrameStamp.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <utility>

namespace qivmme {
namespace {

// The cells inside the frame are 45 bits, row by row: the owner, the time, and a check of both.
constexpr int TimeBits = 17;
constexpr int CheckBits = 12;

constexpr uint8_t DarkLuma = 45;
constexpr uint8_t LightLuma = 220;
constexpr uint8_t Threshold = (DarkLuma + LightLuma) / 2;
constexpr int SmallestCell = 2;

uint32_t mixed(uint64_t value) {
    return static_cast<uint32_t>((value + 1) * 0x9E3779B97F4A7C15ULL >> 32);
}

uint16_t ownerOf(std::string_view name) {
    uint32_t hash = 0;
    for (const char byte : name)
        hash = mixed(uint64_t{hash} << 8 | static_cast<uint8_t>(byte));
    return static_cast<uint16_t>(hash >> 16);
}

uint32_t stampTime() {
    using namespace std::chrono;
    return static_cast<uint32_t>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count() %
                                 FrameStamp::Period);
}

uint64_t bitsOf(const FrameStamp& stamp) {
    const uint64_t content = uint64_t{stamp.owner} << TimeBits | stamp.timeMs % FrameStamp::Period;
    return content << CheckBits | mixed(content) >> (32 - CheckBits);
}

bool isOnFrame(int column, int row) {
    return column == 0 || row == 0 || column == FrameStamp::Columns - 1 || row == FrameStamp::Rows - 1;
}

struct Box {
    int left, top, right, bottom; ///< all inclusive

    int width() const { return right - left + 1; }
    int height() const { return bottom - top + 1; }
};

/// Gives the box around the dark pixels that hang together with the one at `start`, and takes them out of `dark`.
Box takeRegion(std::vector<uint8_t>& dark, int width, int start) {
    Box box{start % width, start / width, start % width, start / width};
    std::vector<int> open;
    const auto visit = [&](int place) {
        if (place >= 0 && place < std::ssize(dark) && std::exchange(dark[static_cast<size_t>(place)], 0))
            open.push_back(place);
    };
    visit(start);
    while (!open.empty()) {
        const int place = open.back();
        open.pop_back();
        const int x = place % width;
        const int y = place / width;
        box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), std::max(box.bottom, y)};
        if (x > 0)
            visit(place - 1);
        if (x + 1 < width)
            visit(place + 1);
        visit(place - width);
        visit(place + width);
    }
    return box;
}

std::optional<FrameStamp> read(const I420Frame& frame, const Box& box) {
    if (box.width() < SmallestCell * FrameStamp::Columns || box.height() < SmallestCell * FrameStamp::Rows)
        return std::nullopt;
    uint64_t bits = 0;
    for (int row = 0; row < FrameStamp::Rows; ++row) {
        for (int column = 0; column < FrameStamp::Columns; ++column) {
            const int x = box.left + (2 * column + 1) * box.width() / (2 * FrameStamp::Columns);
            const int y = box.top + (2 * row + 1) * box.height() / (2 * FrameStamp::Rows);
            const bool light = frame.y()[y * frame.strideY() + x] >= Threshold;
            if (!isOnFrame(column, row))
                bits = bits << 1 | light;
            else if (light)
                return std::nullopt;
        }
    }
    const FrameStamp stamp{static_cast<uint16_t>(bits >> (TimeBits + CheckBits)),
                           static_cast<uint32_t>(bits >> CheckBits) % FrameStamp::Period};
    return bitsOf(stamp) == bits ? std::optional(stamp) : std::nullopt;
}

} // namespace

FrameStamp FrameStamp::now(std::string_view name) {
    return {ownerOf(name), stampTime()};
}

bool FrameStamp::isOf(std::string_view name) const {
    return owner == ownerOf(name);
}

int FrameStamp::ageMs() const {
    return static_cast<int>((stampTime() - timeMs) % Period);
}

void FrameStamp::draw(I420Frame& frame, int left, int top, int cellSize) const {
    if (left < 0 || top < 0 || left + Columns * cellSize > frame.width() || top + Rows * cellSize > frame.height())
        return;
    uint8_t* const luma = frame.edit().y;
    const uint64_t bits = bitsOf(*this);
    int bit = (Columns - 2) * (Rows - 2);
    for (int row = 0; row < Rows; ++row) {
        for (int column = 0; column < Columns; ++column) {
            const bool light = !isOnFrame(column, row) && (bits >> --bit & 1) != 0;
            for (int y = top + row * cellSize; y < top + (row + 1) * cellSize; ++y)
                std::fill_n(&luma[y * frame.strideY() + left + column * cellSize], cellSize,
                            light ? LightLuma : DarkLuma);
        }
    }
}

std::vector<FrameStamp> FrameStamp::findAll(const I420Frame& frame) {
    const rtc::ByteSpan luma = frame.bytes().first(static_cast<size_t>(frame.width() * frame.height()));
    std::vector<uint8_t> dark(luma.size());
    std::ranges::transform(luma, dark.begin(), [](uint8_t value) { return value < Threshold; });

    std::vector<FrameStamp> stamps;
    for (auto next = std::ranges::find(dark, 1); next != dark.end(); next = std::find(next, dark.end(), 1)) {
        if (const auto stamp = read(frame, takeRegion(dark, frame.width(), static_cast<int>(next - dark.begin()))))
            stamps.push_back(*stamp);
    }
    return stamps;
}

} // namespace qivmme
