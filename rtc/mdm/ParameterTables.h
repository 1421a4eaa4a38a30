#pragma once

#include "rtc/mme/IniRows.h"

// The contents of a new "mdm.ini".
namespace rtc::mdm {

/// The "mmp" parameters with their defaults.
IniRows parameterRows();
IniRows generalRows();
std::vector<ModelRows> modelTable();

} // namespace rtc::mdm
