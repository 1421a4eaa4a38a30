#pragma once

#include <cstdint>

namespace qivmme {

/// How good a link is, from 0 to 1,000,000: the product of three scores from 0 to 100, each falling with the logarithm
/// of its figure. A negative round trip means that it is unknown, and costs nothing.
int linkScore(int64_t rttMs, uint32_t lossPercent, uint32_t jitterMs);

} // namespace qivmme
