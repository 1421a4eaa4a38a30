#include "rtc/sessions/profiles/SystemProfile.h"

#include "rtc/mdm/Mdm.h"
#include "rtc/sessions/profiles/Msp.h"
#include "rtc/src/toolbox/Setting.h"

namespace rtc {
namespace {

ProfileGroup serviceGroup(const char* path, ServiceAddress& service) {
    return {path, {{"Address", &service.host}, {"Url", &service.path}, {"Port", &service.port}}};
}

} // namespace

SystemProfile::SystemProfile() {
    const std::string host = setting("rtc.stats_host", "127.0.0.1");
    deviceParameters = {host, 9000};
    statistics = {host, 9000, "/call_stat"};
    logUpload = {host, 9001, "/um/xlogupload"};
    _discovery = {host, 8701, "/um/chkusers"};
    _stun.host = setting("rtc.stun_host", host);
}

ProfileTable SystemProfile::userFields() {
    const auto nameServer = [](const char* path, NameServer& server) -> ProfileGroup {
        return {path, {{"IP", &server.ip}, {"IPv6", &server.ipv6}, {"Port", &server.port}}};
    };
    return {
        {"MAIN", {{"UseIPv4", &_useIpv4}, {"LocalIP", &_localIp}, {"LocalIPv6", &_localIpv6}}},
        {"STUN/Server",
         {{"Name", &_stun.host}, {"Port", &_stun.port}, {"Interval", &_stun.interval}, {"TryCount", &_stun.tries}}},
        {"STUN/Heartbeat", {{"On", &_stun.heartbeat}, {"Interval", &_stun.heartbeatInterval}}},
        {"TURN/Server", {{"Name", &_turn.host}, {"Port", &_turn.port}}},
        nameServer("DNS/Server", _dns.server),
        nameServer("DNS/BackupServer", _dns.backup),
        {"DNS", {{"UseGoogle", &_dns.usePublicServer}}},
    };
}

ProfileTable SystemProfile::systemFields() {
    const auto ports = [](const char* path, SipPorts& sip) -> ProfileGroup {
        return {path, {{"UDP", &sip.udp}, {"TCP", &sip.tcp}, {"TLS", &sip.tls}}};
    };
    const auto protocols = [](const char* path, Protocols& used) -> ProfileGroup {
        return {path, {{"@signalling", &used.signalling}, {"@media", &used.media}, {"@rtmedia", &used.realTimeMedia}}};
    };
    ProfileGroup timers{"SIP/TimerIntervalMs", {}};
    for (size_t index = 0; index < _sip.timers.size(); ++index)
        timers.fields.push_back({std::string("Timer") + "124ABCDEFGHIJKL"[index], &_sip.timers[index]});

    return {
        ports("SIP/Port", _sip.ports),
        ports("SIP/FixPort", _sip.fixedPorts),
        {"SIP/Function",
         {{"CompactHeader", &_sip.compactHeader},
          {"UserPhone", &_sip.userPhone},
          {"NationalURIFormat", &_sip.nationalUri},
          {"InternationalURIFormat", &_sip.internationalUri},
          {"RandomStrLen", &_sip.randomLength},
          {"TLSMethod", &_sip.tlsMethod},
          {"UserAgent", &_sip.userAgent}}},
        timers,
        {"DNS/Port", {{"UDP", &_dns.localPort}}},
        {"MDM", {{"Address", &deviceParameters.host}, {"Port", &deviceParameters.port}}},
        serviceGroup("STS", statistics),
        serviceGroup("ACV", logUpload),
        serviceGroup("DISCOVER", _discovery),
        protocols("PROTO/PS", _cellular),
        protocols("PROTO/WIFI", _wifi),
    };
}

void SystemProfile::onChange(std::string_view change) {
    if (change == MSP_NEW_BORN)
        applyDeviceParameters();
}

void SystemProfile::applyDeviceParameters() const {
    if (deviceParameters.host.empty() || deviceParameters.port == 0)
        return;
    Mdm_CfgSetSrvAddr(deviceParameters.host);
    Mdm_CfgSetSrvPort(deviceParameters.port);
}

} // namespace rtc
