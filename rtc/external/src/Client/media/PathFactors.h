#pragma once

#include "Common/String.h"
#include "rtc/external/src/Mpath/MpathHeader.h"

#include <array>

namespace Client {

/// Reads "0.5,1,3,4". A field that is missing or no number counts as 1; those after the fourth are ignored.
inline std::array<double, Mpath::PathCount> parsePathFactors(Common::String text) {
    std::array<double, Mpath::PathCount> factors;
    for (double& factor : factors) {
        const int comma = text.find(',');
        factor = text.substr(0, comma).toDouble(1.0);
        text = comma < 0 ? Common::String() : text.substr(comma + 1);
    }
    return factors;
}

} // namespace Client
