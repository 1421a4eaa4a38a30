#include "rtc/media/rate/RateAllowance.h"

#include <algorithm>
#include <utility>

namespace qivmme {
namespace {

/// Leaves room for the queue to drain.
constexpr double ShareInCongestion = 0.85;
constexpr double Growth = 1.08;
constexpr double StepBps = 2000;

} // namespace

uint32_t RateAllowance::update(uint32_t estimate, std::optional<uint32_t> incoming) {
    const bool hasFallen = estimate < std::exchange(_lastEstimate, estimate);
    const double wanted =
        hasFallen && incoming ? std::min<double>(_allowed, ShareInCongestion * *incoming) : Growth * _allowed + StepBps;
    _allowed = static_cast<uint32_t>(std::clamp<double>(wanted, StepBps, Unlimited));
    return _allowed;
}

} // namespace qivmme
