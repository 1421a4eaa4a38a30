#pragma once

#include "rtc/src/zos/ModuleLog.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace rtc {

/// A stream's statistics for people to read: rows of 34 characters and "\r\n", each a label and, from column 18, a
/// value of at most 16 characters. Rows are counted from 1.
class StatisticsText {
public:
    explicit StatisticsText(std::span<const std::string_view> labels);

    void set(size_t row, std::string_view value);
    void setNumber(size_t row, int64_t value);
    /// With one decimal.
    void setRate(size_t row, double value);
    /// "on" or "off"
    void setSwitch(size_t row, bool on);
    /// "N/A"
    void setUnavailable(size_t row);

    std::string text(size_t firstRow = 1) const;
    /// A line for each row, between "STATS BEGIN" and "STATS END".
    void writeTo(const ModuleLog& log) const;

private:
    std::string _text;
};

} // namespace rtc
