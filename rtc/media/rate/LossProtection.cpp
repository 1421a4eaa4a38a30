#include "rtc/media/rate/LossProtection.h"

#include <algorithm>
#include <cmath>

namespace qivmme {
namespace {

constexpr int64_t WindowMs = 10'000;
constexpr size_t MaxReports = 100;
constexpr uint32_t SlowPathRttMs = 300;

/// The FEC that a frame needs to outlast the mean loss and `deviations` standard deviations more. Few packets scatter
/// more, so a small frame needs a larger share.
double fecShare(double loss, double packets, double deviations) {
    return loss + deviations * std::sqrt(loss * (1 - loss) / packets);
}

} // namespace

void LossProtection::addReport(uint8_t loss, uint32_t rttMs, int64_t nowMs) {
    while (!_reports.empty() && (nowMs - _reports.front().timeMs > WindowMs || _reports.size() >= MaxReports))
        _reports.pop_front();
    _reports.push_back({nowMs, loss});
    _rttMs = rttMs;
}

void LossProtection::addFrame(float packets, bool keyFrame) {
    float& average = keyFrame ? _packetsPerKeyFrame : _packetsPerDeltaFrame;
    average += (keyFrame ? 0.5f : 0.1f) * (packets - average);
}

float LossProtection::filteredLoss() const {
    if (_reports.empty())
        return 0;
    if (_rttMs > SlowPathRttMs)
        return std::ranges::max(_reports, {}, &Report::loss).loss;
    float sum = 0;
    for (const Report& report : _reports)
        sum += report.loss;
    return sum / static_cast<float>(_reports.size());
}

double LossProtection::fecWeight() const {
    if (!_methods.fec)
        return 0;
    if (!_methods.nack)
        return 1;
    const double rtt = _rttMs;
    const double low = std::max(_methods.lowRttMs, 0);
    if (rtt < low)
        return 0;
    return rtt >= _methods.highRttMs ? 1 : (rtt - low) / (_methods.highRttMs - low);
}

Protection LossProtection::protection() const {
    const double loss = filteredLoss() / 256;
    const double weight = fecWeight();
    const double delta = std::min(weight * fecShare(loss, _packetsPerDeltaFrame, 1), 0.5);
    // All that follows depends on a key frame.
    const double key = std::clamp(weight * fecShare(loss, _packetsPerKeyFrame, 3), delta, 1.0);
    return {static_cast<uint8_t>(255 * delta), static_cast<uint8_t>(255 * key), _methods.nack};
}

} // namespace qivmme
