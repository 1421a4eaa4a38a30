#pragma once

#include "rtc/sessions/profiles/ProfileComponent.h"

namespace rtc {

struct ServiceAddress {
    std::string host;
    uint16_t port = 0;
    std::string path{};
};

/// "MSP": the profile database's own settings. Those that are private here are only loaded and saved.
class SystemProfile final : public ProfileComponent {
public:
    static constexpr char Name[] = "MSP";

    /// The hosts are those of the settings "rtc.stats_host" and "rtc.stun_host".
    SystemProfile();

    const char* name() const override { return Name; }
    uint32_t version() const override { return 6; }
    ProfileTable userFields() override;
    ProfileTable systemFields() override;
    void onChange(std::string_view change) override;

    /// Hands `deviceParameters` to the device parameter store.
    void applyDeviceParameters() const;

    ServiceAddress deviceParameters;
    ServiceAddress statistics;
    ServiceAddress logUpload;

private:
    struct NameServer {
        Ipv4Address ip{};
        Ipv6Address ipv6{{0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x17}};
        uint32_t port = 0;
    };
    struct SipPorts {
        uint16_t udp = 0;
        uint16_t tcp = 0;
        uint16_t tls = 0;
    };
    struct Protocols {
        uint32_t signalling = 1;
        uint32_t media = 4;
        uint32_t realTimeMedia = 6;
    };

    bool _useIpv4 = true;
    Ipv4Address _localIp;
    Ipv6Address _localIpv6{{0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1}};

    struct {
        std::string host;
        uint32_t port = 3478;
        uint32_t interval = 2;
        uint32_t tries = 3;
        bool heartbeat = false;
        uint32_t heartbeatInterval = 10;
    } _stun;

    struct {
        std::string host;
        uint32_t port = 0;
    } _turn;

    struct {
        NameServer server;
        NameServer backup;
        bool usePublicServer = false;
        uint32_t localPort = 0;
    } _dns;

    struct {
        SipPorts ports;
        SipPorts fixedPorts;
        bool compactHeader = true;
        bool userPhone = true;
        bool nationalUri = false;
        bool internationalUri = false;
        uint16_t randomLength = 26;
        uint32_t tlsMethod = 0;
        std::string userAgent = "MSP/1.0";
        /// In ms: the timers 1, 2 and 4, then A to L.
        std::array<uint32_t, 15> timers{3000,   24000, 30000,  3000,  192000, 200000, 192000, 3000,
                                        192000, 3000,  192000, 30000, 192000, 30000,  3000};
    } _sip;

    ServiceAddress _discovery;
    Protocols _cellular;
    Protocols _wifi;
};

} // namespace rtc
