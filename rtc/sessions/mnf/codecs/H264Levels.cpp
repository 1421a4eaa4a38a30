#include "rtc/sessions/mnf/codecs/H264Levels.h"

#include <algorithm>

namespace rtc::mnf {
namespace {

constexpr sdp::PictureSize Sizes[] = {
    {128, 96},    {176, 144},   {320, 240},   {352, 240},   {352, 288},   {352, 480},   {352, 576},   {640, 480},
    {704, 480},   {720, 480},   {704, 576},   {720, 576},   {800, 600},   {1024, 768},  {1280, 720},  {1280, 960},
    {1280, 1024}, {1408, 960},  {1408, 1152}, {1600, 1200}, {1920, 1080}, {2048, 1024}, {2048, 1088}, {2048, 1536},
    {2560, 1920}, {3616, 1536}, {3680, 1536}, {4096, 2048}, {4094, 2304}};

constexpr H264Level Levels[] = {{10, 1485, 99, 64},        {11, 3000, 396, 192},        {12, 6000, 396, 384},
                                {13, 11880, 396, 768},     {20, 11880, 396, 2000},      {21, 19800, 792, 4000},
                                {22, 20250, 1620, 4000},   {30, 40500, 1620, 10000},    {31, 108000, 3600, 14000},
                                {32, 216000, 5120, 20000}, {40, 245760, 8192, 20000},   {41, 245760, 8192, 50000},
                                {42, 522240, 8704, 50000}, {50, 589824, 22080, 135000}, {51, 983040, 36864, 240000}};

constexpr uint32_t HighestFrameRate = 172;

} // namespace

sdp::PictureSize customarySize(sdp::PictureSize size) {
    return *std::find_if(std::begin(Sizes), std::end(Sizes) - 1, [&](sdp::PictureSize known) {
        return known.width >= size.width && known.height >= size.height;
    });
}

const H264Level& H264Level::of(uint8_t idc) {
    const H264Level* found = std::ranges::find(Levels, idc, &H264Level::idc);
    return found == std::end(Levels) ? Levels[0] : *found;
}

const H264Level* H264Level::lowestFor(uint32_t bitrate, uint32_t frameRate, sdp::PictureSize size) {
    const H264Level* found = std::ranges::find_if(Levels, [&](const H264Level& level) {
        return level.kbps * 1000 >= bitrate && level.maxFrameRate(customarySize(size)) >= frameRate;
    });
    return found == std::end(Levels) ? nullptr : found;
}

uint32_t H264Level::maxFrameRate(sdp::PictureSize size) const {
    const uint32_t macroblocks = std::max((size.width + 15u) / 16 * ((size.height + 15u) / 16), 1u);
    if (macroblocks > macroblocksPerFrame)
        return 0;
    return std::min((macroblocksPerSecond + macroblocks / 2) / macroblocks, HighestFrameRate);
}

sdp::PictureSize H264Level::largestSize() const {
    return *std::find_if(std::rbegin(Sizes), std::rend(Sizes),
                         [&](sdp::PictureSize size) { return maxFrameRate(size) > 0; });
}

} // namespace rtc::mnf
