#pragma once

#include "rtc/sessions/profiles/ProfileComponent.h"

#include <memory>

namespace rtc {

/// The components of one user's profile, and their file. It begins with the SystemProfile.
class ProfileDatabase {
public:
    ProfileDatabase();

    /// Names are compared without regard to case. False for one that is in use, and for one that is unknown.
    bool attach(std::unique_ptr<ProfileComponent> component);
    bool detach(std::string_view name);
    ProfileComponent* find(std::string_view name) const;

    /// What the file lacks stays as it is, and so does everything when it doesn't parse.
    void load(const std::string& path);
    bool save(const std::string& path) const;
    void notify(std::string_view change) const;

private:
    std::vector<std::unique_ptr<ProfileComponent>> _components;
};

} // namespace rtc
