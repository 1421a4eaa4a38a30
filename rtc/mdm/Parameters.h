#pragma once

#include "rtc/mme/IniRows.h"

#include <array>

namespace rtc::mdm {

enum class ParameterSet { Local, Remote, Top10, General, Manual };

/// The section of "mdm.ini" that holds the set.
const char* sectionOf(ParameterSet set);

/// The five sets of a device's parameters, from which of them each parameter is read, and the texts of the two files
/// that hold all this. Knows no files and has no lock.
class Parameters {
public:
    Parameters();

    /// Empty and -1 for a parameter that can't be read.
    std::string text(std::string_view name) const;
    int number(std::string_view name) const;
    int numberIn(ParameterSet set, std::string_view name) const;

    void load(ParameterSet set, const ZOS_INI& ini, std::string_view section);
    static bool hasRightVersion(const ZOS_INI& ini);
    /// "mdm.ini", with the section of that model where it is a known one.
    std::string print(std::string_view model) const;

    /// "mdm.eft": a line "<parameter>:<section>" for each parameter that has a choice of sets. In reading, only the
    /// order of the lines counts, and what names no set means the remote one.
    std::string printSources() const;
    void loadSources(std::string_view text);

private:
    static constexpr size_t ParametersWithSource = 16;

    const IniRows& rowsOf(ParameterSet set) const { return _sets[size_t(set)]; }
    std::string textIn(ParameterSet set, std::string_view name) const;
    ParameterSet sourceOf(std::string_view name) const;

    std::array<IniRows, 5> _sets;
    /// In the order of the parameters.
    std::array<ParameterSet, ParametersWithSource> _sources;
};

} // namespace rtc::mdm
