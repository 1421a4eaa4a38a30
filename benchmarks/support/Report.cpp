#include "benchmarks/support/Report.h"

#include <algorithm>
#include <iomanip>
#include <iostream>

namespace bench {

void report(std::string_view name, double value, std::string_view unit) {
    const int decimals = value >= 1000 ? 0 : value >= 10 ? 1 : 2;
    std::cout << name << ' ' << std::fixed << std::setprecision(decimals) << value << ' ' << unit << std::endl;
}

double percentile(std::vector<double> samples, double share) {
    const auto nth = samples.begin() + static_cast<long>(share * static_cast<double>(samples.size() - 1));
    std::nth_element(samples.begin(), nth, samples.end());
    return *nth;
}

} // namespace bench
