#include "rtc/media/rate/CpuLoadModel.h"

#include <algorithm>

namespace qivmme {
namespace {

/// How many pixels can be decoded, or captured, for the price of encoding one.
constexpr float DecodesPerEncode = 2.75f;
constexpr float CapturesPerEncode = 18;

/// Pixels a second, by the first digit of the model's generation.
double baseCapacity(std::string_view model) {
    const auto generation = [model](std::string_view family) -> std::optional<signed char> {
        if (model.find(family) == std::string_view::npos)
            return std::nullopt;
        return family.size() < model.size() ? model[family.size()] : '\0';
    };
    if (const auto digit = generation("iPhone"))
        return *digit <= '2' ? 0 : *digit == '3' ? 500'000 : *digit == '4' ? 4'096'000 : *digit == '5' ? 1e7 : 2e7;
    if (const auto digit = generation("iPad"))
        return *digit == '1' ? 500'000 : *digit == '2' ? 4'096'000 : *digit == '3' ? 6'144'000 : 1e7;
    if (const auto digit = generation("iPod"))
        return *digit <= '3' ? 0 : *digit == '4' ? 500'000 : *digit == '5' ? 4'096'000 : 1e7;
    return 0;
}

} // namespace

CpuLoadModel::CpuLoadModel(std::string_view hardwareModel)
    : _capacity(static_cast<float>(baseCapacity(hardwareModel) * 1.3)) {}

void CpuLoadModel::SetMaxLoad(int percent) {
    if (percent >= 1 && percent <= 100)
        _maxLoad = std::min(std::max(percent, _targetLoad), 85);
    else
        _enabled = false;
}

void CpuLoadModel::SetTargetLoad(int percent) {
    if (percent >= 1 && percent <= 99)
        _targetLoad = std::min(percent, 80);
    else
        _enabled = false;
}

void CpuLoadModel::Reset() {
    _encodeRate = _decodeRate = _captureRate = 0;
    _encodeSize = {};
}

int CpuLoadModel::FrameRateLimit() const {
    if (!limits() || _encodeSize.pixels() == 0)
        return 30;
    return static_cast<int>(EncodeThroughput() / static_cast<float>(_encodeSize.pixels()));
}

float CpuLoadModel::EncodeThroughput() const {
    if (!limits())
        return 0;
    const float left =
        _capacity - _decodeRate * RateUnit / DecodesPerEncode - _captureRate * RateUnit / CapturesPerEncode;
    return _codecType == SendCodecType::Vp8 ? 1.1f * left : left;
}

std::optional<CpuLoadModel::PixelRates> CpuLoadModel::DecodeTooHeavy() const {
    if (_encodeRate != 0 && _decodeRate < 2 * _encodeRate)
        return std::nullopt;
    return PixelRates{_encodeRate * RateUnit, _decodeRate * RateUnit};
}

bool CpuLoadModel::CaptureTooHeavy() const {
    return _captureRate > 5 * (_encodeRate + _decodeRate / 3) && _captureRate * RateUnit > 2 * _capacity;
}

} // namespace qivmme
