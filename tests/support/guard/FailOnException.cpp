// Linked into every test program: an exception that a guard has caught, on whatever thread, fails the running test.

#include "rtc/src/toolbox/Guard.h"

#include <gtest/gtest.h>

namespace {

[[maybe_unused]] const auto replacedWatcher =
    rtc::setExceptionWatcher([](const std::string& line) { ADD_FAILURE() << line; });

} // namespace
