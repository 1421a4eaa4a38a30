#include "rtc/mme/Provision.h"

#include "rtc/mme/ProvisionKeys.h"
#include "rtc/src/toolbox/Text.h"

#include <algorithm>

namespace rtc::mme {
namespace {

constexpr std::string_view FileVersion = "46";
constexpr std::string_view GeneralSection = "General";

/// A section's name: a platform or a model pattern, and perhaps "--0x" and a system version.
class SectionName {
public:
    explicit SectionName(std::string_view name) : _pattern(name) {
        constexpr std::string_view Separator = "--0x";
        const size_t at = name.find(Separator);
        if (at == name.npos)
            return;
        const std::string_view digits = name.substr(at + Separator.size());
        const auto number = digits.size() <= 8 ? parseNumber<uint32_t>(digits, 16) : std::nullopt;
        if (!number)
            return;
        _pattern = name.substr(0, at);
        _version = *number & ~OrLaterBit;
        _orLater = *number & OrLaterBit;
    }

    bool appliesTo(std::string_view model, uint32_t osVersion) const {
        const std::string_view platform = toLower(model).find("ipad") != std::string::npos ? "iPad" : "iOS";
        const bool versionFits = _version == 0 || _version == osVersion || (_orLater && _version < osVersion);
        return versionFits && (_pattern == platform || matchesModel(_pattern, model));
    }

private:
    static constexpr uint32_t OrLaterBit = 1u << 31;

    std::string_view _pattern;
    uint32_t _version = 0;
    bool _orLater = false;
};

} // namespace

Provision::Provision() : _rows(generalRows()) {}

bool Provision::hasRightVersion(const ZOS_INI& ini) {
    return versionOf(ini) == FileVersion;
}

void Provision::load(const ZOS_INI& ini, std::string_view model, uint32_t osVersion) {
    loadRows(_rows, ini, GeneralSection);
    for (const auto& section : ini.sections()) {
        const bool isSpecial = section.name != IniVersionSection && section.name != GeneralSection;
        if (isSpecial && SectionName(section.name).appliesTo(model, osVersion))
            loadRows(_rows, ini, section.name);
    }
}

void Provision::sortByKey() {
    std::ranges::sort(_rows, {}, &IniRow::key);
}

std::string Provision::print(std::string_view model) const {
    return printVersionSection(FileVersion, "Varnok MME Config Version") + printSection(GeneralSection, _rows) +
           printSection("iOS", iosRows()) + printSection("iPad", ipadRows()) + printModelSection(modelTable(), model);
}

std::string* Provision::find(std::string_view key) {
    IniRow* row = findRow(_rows, key);
    return row ? &row->value : nullptr;
}

} // namespace rtc::mme
