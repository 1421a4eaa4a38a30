#pragma once

#include "rtc/src/util/Ini.h"

#include <optional>
#include <span>

// What "mme.ini" and "mdm.ini" have in common: sections of known keys, each with a comment of its own, a version
// section in front, and a section for the device's model.
namespace rtc {

struct IniRow {
    std::string_view key;
    std::string value;
    std::string_view comment{};
};

using IniRows = std::vector<IniRow>;

inline constexpr std::string_view IniVersionSection = "Varnok";

/// Null when there is none.
IniRow* findRow(IniRows& rows, std::string_view key);
const IniRow* findRow(const IniRows& rows, std::string_view key);

/// Each row takes the section's value for its key, where that has one that isn't empty.
void loadRows(IniRows& rows, const ZOS_INI& ini, std::string_view section);

/// With CR LF line ends.
std::string printVersionSection(std::string_view version, std::string_view comment);
std::string printSection(std::string_view name, const IniRows& rows);
std::string versionOf(const ZOS_INI& ini);

/// A decimal number with or without a sign.
std::optional<int> parseIniNumber(std::string_view value);

/// Whether the model begins with the pattern, or with what stands before its "*".
bool matchesModel(std::string_view pattern, std::string_view model);

/// The values for some models of device.
struct ModelRows {
    std::vector<std::string_view> patterns;
    IniRows rows;
};

/// The section of the first entry that matches, named after the model; empty when none does.
std::string printModelSection(std::span<const ModelRows> table, std::string_view model);

} // namespace rtc
