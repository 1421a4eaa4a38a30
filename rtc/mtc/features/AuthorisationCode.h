#pragma once

#include <cstdint>
#include <string>

namespace rtc::mtc {

/// What a client can read of an authorisation code: Base64 of lines "name=value". The times are seconds since 1970.
struct AuthorisationCode {
    std::string id;
    uint32_t begin = 0;
    uint32_t end = 0;

    /// From the decoded lines. What is missing or no number stays empty or 0.
    static AuthorisationCode read(std::string lines);
};

} // namespace rtc::mtc
