#pragma once

#include <functional>
#include <string>

namespace rtc::rse {

/// What calls need of the client API above them.
struct CallHost {
    /// For the origin of our descriptions.
    std::string userName;
    /// Takes the files that peers send.
    std::string tempFolder;
    /// Is told why a request to the call server has failed.
    std::function<void(const std::string& reason)> setLastReason;
};

} // namespace rtc::rse
