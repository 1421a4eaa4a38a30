#pragma once

#include <string_view>

namespace mirovo {

/// The argument that makes this program the app whose start is measured.
inline constexpr std::string_view BeTheApp = "--be-the-app";

/// Runs the app, and prints a line at its first painted screen, and one with its memory when the tabs are painted.
int runAndReportStart();
/// Starts the app several times, each a new process with the login that is stored, and reports the medians.
void measureStart();

} // namespace mirovo
