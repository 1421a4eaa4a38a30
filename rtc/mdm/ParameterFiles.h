#pragma once

#include "rtc/mdm/Parameters.h"
#include "rtc/mme/MmeDevice.h"

namespace rtc::mdm {

/// Reads the parameters from "mdm.eft" and "mdm.ini" in the folder. An INI file that is missing, invalid or of another
/// version, or that has a section for this very device, is written anew and read again.
int Mdm_Load(Parameters& parameters, const std::string& folder, const MmeDeviceInfo& device);

} // namespace rtc::mdm
