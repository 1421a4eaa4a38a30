#pragma once

#include <optional>
#include <string>
#include <string_view>

// Keeps a stored text from being read at a glance. It is DES under a key that is no secret, so it protects nothing.
// The settings "rtc.obscure_key" (8 bytes) and "rtc.obscure_fill" must stay as they were when a text was written.

inline constexpr size_t MSF_OBSCURE_MAX = 127;

/// Lower-case hexadecimal digits; none unless there are 1 to MSF_OBSCURE_MAX bytes.
std::optional<std::string> Msf_EncryptStr(std::string_view bytes);
std::optional<std::string> Msf_DecryptStr(std::string_view text);
