#include "rtc/mdm/Parameters.h"

#include "rtc/mdm/ParameterTables.h"

namespace rtc::mdm {

using enum ParameterSet;

namespace {

constexpr std::string_view FileVersion = "43";

IniRows withVersion(IniRows rows, size_t count) {
    rows.resize(count);
    rows.insert(rows.begin(), {"mmp.version", "0"});
    return rows;
}

ParameterSet setNamed(std::string_view section) {
    for (const ParameterSet set : {Local, Manual, Top10}) {
        if (section == sectionOf(set))
            return set;
    }
    return Remote;
}

} // namespace

const char* sectionOf(ParameterSet set) {
    constexpr std::array Sections{"Mmp Local", "Mmp Remote", "Mmp TOP10", "General", "Mmp Manual"};
    return Sections[size_t(set)];
}

Parameters::Parameters() {
    const IniRows rows = parameterRows();
    _sets = {withVersion(rows, rows.size()), withVersion(rows, rows.size()), rows, generalRows(),
             withVersion(rows, ParametersWithSource)};
    for (size_t index = 0; index < _sources.size(); ++index)
        _sources[index] = rows[index].key.starts_with("mmp.cstm.") ? Manual : Top10;
}

std::string Parameters::text(std::string_view name) const {
    return textIn(sourceOf(name), name);
}

int Parameters::number(std::string_view name) const {
    return numberIn(sourceOf(name), name);
}

int Parameters::numberIn(ParameterSet set, std::string_view name) const {
    return parseIniNumber(textIn(set, name)).value_or(-1);
}

std::string Parameters::textIn(ParameterSet set, std::string_view name) const {
    const IniRow* row = findRow(rowsOf(set), name);
    return row ? row->value : "";
}

ParameterSet Parameters::sourceOf(std::string_view name) const {
    for (size_t index = 0; index < _sources.size(); ++index) {
        if (rowsOf(Top10)[index].key == name)
            return _sources[index];
    }
    return Top10;
}

void Parameters::load(ParameterSet set, const ZOS_INI& ini, std::string_view section) {
    loadRows(_sets[size_t(set)], ini, section);
}

bool Parameters::hasRightVersion(const ZOS_INI& ini) {
    return versionOf(ini) == FileVersion;
}

std::string Parameters::print(std::string_view model) const {
    IniRows general = rowsOf(General);
    findRow(general, "an.config.remote.upd")->value = "0";
    std::string text =
        printVersionSection(FileVersion, "Varnok MDM Version") + printSection(sectionOf(General), general);
    for (const ParameterSet set : {Local, Remote, Manual, Top10})
        text += printSection(sectionOf(set), rowsOf(set));
    return text + printModelSection(modelTable(), model);
}

std::string Parameters::printSources() const {
    std::string text;
    for (size_t index = 0; index < _sources.size(); ++index)
        text += std::string(rowsOf(Top10)[index].key) + ":" + sectionOf(_sources[index]) + "\r\n";
    return text;
}

void Parameters::loadSources(std::string_view text) {
    constexpr size_t MaxLength = 2048;
    text = text.substr(0, MaxLength);
    for (ParameterSet& source : _sources) {
        const size_t colon = text.find(':');
        text.remove_prefix(colon == text.npos ? text.size() : colon + 1);
        const std::string_view section = text.substr(0, text.find_first_of("\r\n"));
        text.remove_prefix(section.size());
        source = setNamed(section);
    }
}

} // namespace rtc::mdm
