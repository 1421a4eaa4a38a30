#pragma once

#include "rtc/mme/IniRows.h"

namespace rtc::mme {

/// The provisioned values of one device, and the text of its "mme.ini". Knows no files and has no lock.
class Provision {
public:
    Provision();

    static bool hasRightVersion(const ZOS_INI& ini);

    /// Takes the section "General" and then, in file order, the sections for this platform, model and system version.
    void load(const ZOS_INI& ini, std::string_view model, uint32_t osVersion);
    /// From now on the keys are printed by name, and no longer by subject.
    void sortByKey();
    std::string print(std::string_view model) const;

    /// Null for an unknown key.
    std::string* find(std::string_view key);

private:
    IniRows _rows;
};

} // namespace rtc::mme
