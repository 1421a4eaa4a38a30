#include "rtc/mme/common/StatisticsText.h"

#include <charconv>

namespace rtc {
namespace {

constexpr size_t ValueColumn = 18;
constexpr size_t ValueWidth = 16;
constexpr size_t RowWidth = ValueColumn + ValueWidth;
constexpr std::string_view LineEnd = "\r\n";

constexpr size_t startOf(size_t row) {
    return (row - 1) * (RowWidth + LineEnd.size());
}

std::string fitted(std::string_view text, size_t width) {
    std::string field(text);
    field.resize(width, ' ');
    return field;
}

} // namespace

StatisticsText::StatisticsText(std::span<const std::string_view> labels) {
    for (const std::string_view label : labels)
        _text.append(fitted(label, RowWidth)).append(LineEnd);
}

void StatisticsText::set(size_t row, std::string_view value) {
    _text.replace(startOf(row) + ValueColumn, ValueWidth, fitted(value, ValueWidth));
}

void StatisticsText::setNumber(size_t row, int64_t value) {
    set(row, std::to_string(value));
}

void StatisticsText::setRate(size_t row, double value) {
    // Not printf, which would write the decimal comma of the user's locale.
    char digits[ValueWidth];
    const auto [end, error] = std::to_chars(digits, digits + ValueWidth, value, std::chars_format::fixed, 1);
    if (error == std::errc())
        set(row, {digits, end});
    else
        setUnavailable(row);
}

void StatisticsText::setSwitch(size_t row, bool on) {
    set(row, on ? "on" : "off");
}

void StatisticsText::setUnavailable(size_t row) {
    set(row, "N/A");
}

std::string StatisticsText::text(size_t firstRow) const {
    return _text.substr(startOf(firstRow));
}

void StatisticsText::writeTo(const ModuleLog& log) const {
    log.info("STATS BEGIN");
    for (size_t row = 1; startOf(row) < _text.size(); ++row)
        log.info("%s", _text.substr(startOf(row), RowWidth).c_str());
    log.info("STATS END");
}

} // namespace rtc
