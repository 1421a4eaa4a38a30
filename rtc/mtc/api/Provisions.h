#pragma once

#include "rtc/sessions/profiles/ProfileFields.h"

namespace rtc::mtc {

/// The settings that hold for all users, and their file "provisions.xml". Those that are private here are only loaded
/// and saved. Whoever changes a public one calls `save`.
class Provisions {
public:
    /// Writes the file when there is none. False when it doesn't parse; the settings then stay as they are.
    bool load(const std::string& folder);
    /// Does nothing before `load`.
    bool save();

    void setCurrentUser(const std::string& user);
    const std::string& currentUser() const { return _currentUser; }

    /// Free parameters, whose names are compared without regard to case. Setting one saves the file, and fails for a
    /// name that XML doesn't allow.
    std::optional<std::string> extension(std::string_view name) const;
    bool setExtension(const std::string& name, const std::string& value);

    /// Empty stands for "temp" in the profiles folder.
    std::string tempFolder;
    std::string ringFolder = "ring";
    uint8_t mmeDumpDebug = 0;
    uint8_t mmeLogLevel = 5;
    uint8_t syncsAudio = 1;
    uint8_t tcpMode = 0;
    /// In seconds.
    uint32_t voiceCallLength = 0;
    uint32_t videoCallLength = 0;

private:
    struct Traffic {
        uint32_t transmissionSent = 0;
        uint32_t transmissionReceived = 0;
        uint32_t mediaSent = 0;
        uint32_t mediaReceived = 0;
    };

    /// A group is an element, and its fields are that element's attributes.
    ProfileTable fields();
    void read(const XmlElement& element);

    std::string _path;
    std::vector<std::pair<std::string, std::string>> _extensions;

    std::string _currentUser;
    uint8_t _loginOnPc = 0;
    uint8_t _manualIp = 1;
    std::string _registrationRealm;
    std::string _proxyAddress;
    uint8_t _authInRealm = 1;
    uint8_t _subscribesToRegistration = 0;
    uint8_t _dtmfType = 0;
    std::string _emergencyRealm;
    std::string _emergencyAddress;
    uint8_t _showsDebug = 1;
    uint8_t _commitsStatistics = 1;
    Traffic _totalTraffic;
    Traffic _dataTraffic;
};

} // namespace rtc::mtc
