#pragma once

#include "rtc/src/util/Result.h"

#include <cstdint>
#include <string>
#include <string_view>

// The provisioned settings of the voice and video engines, such as "audio.aec.mode"; ProvisionKeys.cpp lists them.
// They have their defaults until a file is loaded. An unknown key is logged as an error.

/// Replaces a file that is missing or of another version with the current values, and then loads that.
int Mme_ProvisionLoad(const std::string& path);
int Mme_ProvisionSave(const std::string& path);
/// The values stay readable, but can't be set until the next load.
void Mme_ProvisionFree();

/// True for "1" and "On".
bool Mme_CfgGetBool(std::string_view key);
/// -1 for an unknown key and for a value that is no number.
int Mme_CfgGetUint(std::string_view key);
/// 0, or -1 for an unknown key and while no file is loaded.
int Mme_CfgSetUint(std::string_view key, int value);

/// The keys whose values are names, each standing for an id.
enum MME_VALUE_TABLE : uint32_t {
    MME_AEC_MODES,
    MME_ANR_MODES,
    MME_RX_ANR_MODES,
    MME_AGC_MODES,
    MME_RX_AGC_MODES,
    MME_VAD_MODES,
    MME_AUDIO_CODECS,
    MME_VIDEO_CODECS,
    MME_VIDEO_ARS_MODES,
};

/// The id of the key's value; 0 for a value that is none of its names, and -1 for a key without names.
int Mme_CfgValueId(std::string_view key);
/// Null when there is none.
const char* Mme_CfgValueName(uint32_t table, int id);
