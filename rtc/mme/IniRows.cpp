#include "rtc/mme/IniRows.h"

#include "rtc/src/toolbox/Text.h"

#include <algorithm>
#include <utility>

namespace rtc {
namespace {

constexpr const char* LineEnd = "\r\n";

std::string printHeading(std::string_view name) {
    return "[" + std::string(name) + "]" + LineEnd;
}

std::string printRow(const IniRow& row) {
    const std::string comment = row.comment.empty() ? "" : LineEnd + (";" + std::string(row.comment)) + LineEnd;
    return comment + std::string(row.key) + "=" + row.value + LineEnd;
}

} // namespace

const IniRow* findRow(const IniRows& rows, std::string_view key) {
    const auto found = std::ranges::find(rows, key, &IniRow::key);
    return found == rows.end() ? nullptr : &*found;
}

IniRow* findRow(IniRows& rows, std::string_view key) {
    return const_cast<IniRow*>(findRow(std::as_const(rows), key));
}

void loadRows(IniRows& rows, const ZOS_INI& ini, std::string_view section) {
    for (IniRow& row : rows)
        row.value = ini.get(section, row.key, row.value);
}

std::string printVersionSection(std::string_view version, std::string_view comment) {
    return printHeading(IniVersionSection) + printRow({"version", std::string(version), comment});
}

std::string printSection(std::string_view name, const IniRows& rows) {
    std::string text = LineEnd + printHeading(name);
    for (const IniRow& row : rows)
        text += printRow(row);
    return text + LineEnd;
}

std::string versionOf(const ZOS_INI& ini) {
    return ini.get(IniVersionSection, "version");
}

std::optional<int> parseIniNumber(std::string_view value) {
    if (value.starts_with('+') && !value.starts_with("+-"))
        value.remove_prefix(1);
    return parseNumber<int>(value);
}

bool matchesModel(std::string_view pattern, std::string_view model) {
    return model.starts_with(pattern.substr(0, pattern.find('*')));
}

std::string printModelSection(std::span<const ModelRows> table, std::string_view model) {
    for (const auto& [patterns, rows] : table) {
        if (std::ranges::any_of(patterns, [&](std::string_view pattern) { return matchesModel(pattern, model); }))
            return printSection(model, rows);
    }
    return {};
}

} // namespace rtc
