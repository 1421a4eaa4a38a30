#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

namespace bench {

/// The limit that a figure is to keep.
struct Goal {
    enum class Limit { AtMost, AtLeast };
    Limit limit;
    double value;

    bool isMetBy(double figure) const { return limit == Limit::AtMost ? figure <= value : figure >= value; }
};

constexpr Goal atMost(double value) {
    return {Goal::Limit::AtMost, value};
}
constexpr Goal atLeast(double value) {
    return {Goal::Limit::AtLeast, value};
}

/// Prints one line of results: "name value unit", then the goal, if there is one, and "MISSED" where it is.
void report(std::string_view name, double value, std::string_view unit, std::optional<Goal> goal = {});

/// What a benchmark's main() returns: 1 if a goal has been missed, and 0 otherwise.
int exitCode();

/// The sample below which the given share (0 to 1) of all samples lies; there must be at least one.
double percentile(std::vector<double> samples, double share);

/// The part of a benchmark's main() that runs the scenes which its arguments name, or all. Returns the exit code,
/// which is 2 for an unknown scene.
int runScenes(int argc, char** argv, const std::vector<std::pair<std::string_view, std::function<void()>>>& scenes);

/// Real time since it was made, whatever a driven clock says.
class Stopwatch {
public:
    double seconds() const { return std::chrono::duration<double>(std::chrono::steady_clock::now() - _start).count(); }
    double milliseconds() const { return seconds() * 1e3; }
    double microseconds() const { return seconds() * 1e6; }

private:
    std::chrono::steady_clock::time_point _start = std::chrono::steady_clock::now();
};

} // namespace bench
