#include "benchmarks/support/Report.h"

#include <algorithm>
#include <iomanip>
#include <iostream>

namespace bench {
namespace {

int missedGoals = 0;

} // namespace

void report(std::string_view name, double value, std::string_view unit, std::optional<Goal> goal) {
    const int decimals = value >= 1000 ? 0 : value >= 10 ? 1 : 2;
    std::cout << name << ' ' << std::fixed << std::setprecision(decimals) << value << ' ' << unit;
    if (goal) {
        std::cout << " (" << (goal->limit == Goal::Limit::AtMost ? "at most " : "at least ") << std::defaultfloat
                  << std::setprecision(6) << goal->value << ')';
        if (!goal->isMetBy(value)) {
            ++missedGoals;
            std::cout << " MISSED";
        }
    }
    std::cout << std::endl;
}

int exitCode() {
    return missedGoals == 0 ? 0 : 1;
}

double percentile(std::vector<double> samples, double share) {
    const auto nth = samples.begin() + static_cast<long>(share * static_cast<double>(samples.size() - 1));
    std::nth_element(samples.begin(), nth, samples.end());
    return *nth;
}

int runScenes(int argc, char** argv, const std::vector<std::pair<std::string_view, std::function<void()>>>& scenes) {
    const std::vector<std::string_view> wanted(argv + 1, argv + argc);
    for (const std::string_view name : wanted)
        if (std::ranges::none_of(scenes, [&](const auto& scene) { return scene.first == name; })) {
            std::cerr << argv[0] << ": no scene '" << name << "'; there are:";
            for (const auto& scene : scenes)
                std::cerr << ' ' << scene.first;
            std::cerr << '\n';
            return 2;
        }
    for (const auto& [name, measure] : scenes)
        if (wanted.empty() || std::ranges::count(wanted, name) > 0)
            measure();
    return exitCode();
}

} // namespace bench
