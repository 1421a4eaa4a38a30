#pragma once

#include "rtc/sessions/profiles/ProfileFields.h"

namespace rtc {

/// One module's share of the user's profile file. It is made with its defaults.
class ProfileComponent {
public:
    virtual ~ProfileComponent() = default;

    /// Of its element in the file.
    virtual const char* name() const = 0;
    /// The section "SysConfig" of a file is skipped unless it has this version.
    virtual uint32_t version() const = 0;
    /// The sections "UserConfig" and "SysConfig", pointing into this object.
    virtual ProfileTable userFields() = 0;
    virtual ProfileTable systemFields() = 0;

    /// After it was read from a file.
    virtual void validate() {}
    /// `change` is in lower case, such as "msp_new_born".
    virtual void onChange(std::string_view /*change*/) {}
};

} // namespace rtc
