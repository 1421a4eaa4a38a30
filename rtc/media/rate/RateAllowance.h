#pragma once

#include <cstdint>
#include <optional>

namespace qivmme {

/// The bit rate that a video receiver allows its sender by TMMBR.
///
/// The receive estimate itself won't do: it stays close to what arrives, and a video encoder seldom uses all that it is
/// allowed, so the two would hold each other down on the best of paths. The estimate only tells of congestion, by
/// falling. Then the allowance goes below what arrives, and afterwards it rises as fast as a sender does.
class RateAllowance {
public:
    /// With each new estimate, so about once a second. Gives the allowance; all in bit/s. Without `incoming`, which a
    /// silence leaves unknown, a fall of the estimate counts for nothing.
    uint32_t update(uint32_t estimate, std::optional<uint32_t> incoming);

private:
    /// A sender takes 10 Mbit/s and more for no statement at all.
    static constexpr uint32_t Unlimited = 9'000'000;

    uint32_t _lastEstimate = 0;
    uint32_t _allowed = Unlimited;
};

} // namespace qivmme
