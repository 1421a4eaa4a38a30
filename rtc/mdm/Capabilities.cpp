#include "rtc/mdm/Capabilities.h"

#include "rtc/mdm/MdmLog.h"

#include <algorithm>
#include <climits>
#include <cmath>

namespace rtc::mdm {
namespace {

enum BitRateMode { LowBitRate, MidBitRate, HighBitRate };

/// Truncates, and leaves room for the rounding to 16.
int saturated(double value) {
    return int(std::clamp(value, 0.0, double(INT_MAX - 8)));
}

int roundedTo16(int length) {
    return (std::min(length, INT_MAX - 8) + 8) / 16 * 16;
}

/// For the parameters that the formulas divide by or take the root of.
float positive(const Parameters& parameters, std::string_view name) {
    const int value = parameters.number(name);
    return float(value >= 1 ? value : Parameters().number(name));
}

float throughput(const Parameters& parameters, std::string_view name) {
    const bool isBusy = parameters.number("mmp.cpu.load") > 85;
    return positive(parameters, name) * (isBusy ? 0.8f : 1.0f);
}

/// The pixels that a requested picture counts as: the aspect is held within that of its class of sizes.
float pixelsOf(float width, float height) {
    struct Aspects {
        float lowest, highest;
    };
    const Aspects limits = height <= 288 && width <= 352   ? Aspects{0.8181f, 1.222f}
                           : height <= 480 && width <= 640 ? Aspects{0.75f, 1.333f}
                                                           : Aspects{0.5625f, 1.777f};
    const float aspect = std::clamp(height / width, limits.lowest, limits.highest);
    return aspect <= 1 ? width * width * aspect : height * height / aspect;
}

} // namespace

Capabilities::Capabilities(const Parameters& parameters)
    : _parameters(parameters), _bitRateMode(parameters.numberIn(ParameterSet::General, "an.br.mode")),
      _complexThroughput(throughput(parameters, "mmp.video.th1.max")),
      _simpleThroughput(throughput(parameters, "mmp.video.th2.max")) {}

bool Capabilities::gainsFromSimpleAudio() const {
    return (_simpleThroughput - _complexThroughput) / _complexThroughput > 0.3f;
}

MdmVideoCaps Capabilities::receive(bool audioOnly, uint32_t& level) const {
    constexpr uint32_t LowestFrameRate = 10;
    constexpr float ThroughputForBestAudio = 3993600;
    const auto number = [&](const char* name) { return _parameters.number(name); };
    const auto text = [&](const char* name) { return _parameters.text(name); };
    mdmLog.info("CalcRecvCaps: screen_sizex10=%d iTh1=%d iTh2=%d screen_ratiox100=%d screen_area=%d csm_w=%d csm_h=%d "
                "audioMode=%s audioRecMode=%s audioPlayMode=%s aecMode=%s",
                number("mmp.screen.sizex10"), number("mmp.video.th1.max"), number("mmp.video.th2.max"),
                number("mmp.screen.ratiox100"), number("mmp.screen.area"), number("mmp.cstm.w"), number("mmp.cstm.h"),
                text("mmp.android.audio.mode").c_str(), text("mmp.audio.rec.mode").c_str(),
                text("mmp.audio.play.mode").c_str(), text("mmp.aec.mode").c_str());

    const auto [base, aspect] = screenPicture();
    const float pixels = float(base.width) * float(base.height);
    const float possibleRate = _complexThroughput / pixels;
    const bool affordsComplexAudio = audioOnly || !gainsFromSimpleAudio();
    Size size{base.width, saturated(float(base.width) * aspect)};
    uint32_t frameRate = LowestFrameRate;
    if (possibleRate >= LowestFrameRate) {
        const bool savesBits = _bitRateMode == LowBitRate || _bitRateMode == MidBitRate;
        frameRate = saturated(std::min(possibleRate, savesBits ? 15.0f : 30.0f) + 0.5f);
        level = affordsComplexAudio && _simpleThroughput > ThroughputForBestAudio ? 2 : 1;
    } else {
        size = fitted(size, pixels, frameRate);
        level = affordsComplexAudio ? 1 : 0;
    }

    const MdmVideoCaps caps = capsOf(size, frameRate);
    mdmLog.info("RecvCaps:%d x %d %d %d %d, brmode %d", caps.width, caps.height, caps.frameRate, caps.bitRate, level,
                _bitRateMode);
    return caps;
}

std::pair<Capabilities::Size, float> Capabilities::screenPicture() const {
    constexpr int SmallestCustomSide = 96;
    const float ratio = positive(_parameters, "mmp.screen.ratiox100") / 100;
    const float aspect = ratio > 1 ? 1 / ratio : ratio;
    const float area = positive(_parameters, "mmp.screen.area");
    const Size custom{_parameters.number("mmp.cstm.w"), _parameters.number("mmp.cstm.h")};

    if (custom.width < SmallestCustomSide || custom.height < SmallestCustomSide) {
        const int inchesX10 = _parameters.number("mmp.screen.sizex10");
        if (area >= 614400 || inchesX10 > 69)
            return {{640, 480}, aspect};
        return {inchesX10 < 45 ? Size{352, 288} : Size{480, 320}, aspect};
    }
    const int width = saturated(std::sqrt(area / aspect));
    const Size size{std::min(width, custom.width), std::clamp(saturated(aspect * float(width)), 1, custom.height)};
    return {size, float(size.height) / float(size.width)};
}

MdmVideoCaps Capabilities::send(const MdmVideoCaps& request) const {
    constexpr uint32_t LowestFrameRate = 7;
    mdmLog.info("ReqCaps:%d x %d %d %d", request.width, request.height, request.frameRate, request.bitRate);
    if (request.width < 1 || request.height < 1)
        return {};

    const Size size{request.width, request.height};
    const float pixels = float(std::max(saturated(pixelsOf(float(size.width), float(size.height))), 1));
    const float possibleRate = _complexThroughput / pixels;
    MdmVideoCaps caps = possibleRate >= LowestFrameRate
                            ? capsOf(size, std::min<uint32_t>(saturated(possibleRate + 0.5), request.frameRate))
                            : capsOf(fitted(size, pixels, LowestFrameRate), LowestFrameRate);
    caps.bitRate = std::min(caps.bitRate, request.bitRate);
    mdmLog.info("SendCaps:%d x %d %d %d, brMode %d", caps.width, caps.height, caps.frameRate, caps.bitRate,
                _bitRateMode);
    return caps;
}

Capabilities::Size Capabilities::fitted(Size size, float pixels, uint32_t frameRate) const {
    const float budget = gainsFromSimpleAudio() ? _simpleThroughput : _complexThroughput;
    const float scale = std::sqrt(budget / (pixels * float(frameRate)));
    return scale < 1 ? Size{saturated(scale * float(size.width)), saturated(scale * float(size.height))} : size;
}

MdmVideoCaps Capabilities::capsOf(Size size, uint32_t frameRate) const {
    MdmVideoCaps caps{roundedTo16(size.width), roundedTo16(size.height), frameRate};
    caps.bitRate = bitRateFor(caps);
    return caps;
}

uint32_t Capabilities::bitRateFor(const MdmVideoCaps& caps) const {
    // 300 kbit/s for 100,000 pixels at 10 frames a second; more of either costs less than in proportion.
    const double pixels = std::max(double(caps.width) * caps.height, 0.0);
    const double rate = std::clamp(caps.frameRate, 5u, 60u);
    const uint32_t needed = saturated((1.1195 - 0.0097 * rate) * std::pow(100000 / (pixels + 0.1), 0.3) * (rate / 10) *
                                      (pixels / 100000) * 300);
    if (_bitRateMode == HighBitRate)
        return needed;
    return std::min(needed, _bitRateMode == MidBitRate ? 500u : 300u);
}

Capabilities::Size Capabilities::captureSize() const {
    if (_bitRateMode >= HighBitRate) {
        for (const Size size : {Size{1280, 720}, Size{800, 600}}) {
            if (_complexThroughput / float(size.width * size.height) > 7)
                return size;
        }
    }
    return {640, 480};
}

} // namespace rtc::mdm
