#pragma once

/// What the stack's flat functions return.
inline constexpr int ZOS_OK = 0;
inline constexpr int ZOS_FAILED = 1;

constexpr int Zos_Result(bool succeeded) {
    return succeeded ? ZOS_OK : ZOS_FAILED;
}
