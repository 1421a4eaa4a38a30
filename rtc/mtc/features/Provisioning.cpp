#include "rtc/mtc/features/Provisioning.h"

#include "rtc/arc/ArcAccess.h"
#include "rtc/mtc/api/AccountDatabase.h"
#include "rtc/mtc/api/Environment.h"
#include "rtc/mtc/api/MtcClient.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/profiles/Msp.h"
#include "rtc/src/toolbox/Text.h"

namespace rtc::mtc {
namespace {

constexpr uint16_t HttpPort = 80;
constexpr uint16_t HttpsPort = 443;

void storeService(MspService service, const char* configName, uint16_t httpsPort) {
    const auto url = Arc_AcGetConfig(configName);
    if (const auto address = url ? Mtc_UeParseUrl(*url, httpsPort) : std::nullopt)
        Msp_SetService(service, *address);
}

void storeConfiguration() {
    Mtc_DbSetValue(MTC_DB_REALM, Arc_AcGetConfig("Arc.Realm"));
    Mtc_DbSetValue(MTC_DB_RSA_MODE, Arc_AcGetConfig("AuthMode") == "rsaAuth" ? "1" : "0");
    // Whatever their URLs say, only the log upload speaks HTTPS.
    storeService(MspService::Statistics, "StatisticsService", HttpPort);
    storeService(MspService::LogUpload, "AchivedLogService", HttpsPort);
    storeService(MspService::DeviceParameters, "MdmService", HttpPort);
    Mtc_ProfSaveProv();
}

} // namespace

int Provisioning::start(Done done) {
    _outcome = Zos_ModSubEvnt(kArcAcEvntDidProvision, ZOS_TASK_MAIN, [this, done](ARC_AC_PROVISION outcome) {
        const ZOS_SUBSCRIPTION running = std::move(_outcome);
        if (!outcome.succeeded) {
            mtcLog.error("UeOnArcDidProvision failed.");
            return done(outcome.reason == ARC_REASON_APP_KEY ? MTC_CLI_ERR_APP_KEY : statusOfReason(outcome.reason));
        }
        mtcLog.info("UeOnArcDidProvision Succeed.");
        _isDone = true;
        storeConfiguration();
        done(std::nullopt);
    });
    if (!_outcome)
        return refuse("Mtc.SubEvnt", "UeProvision sub event.");
    if (Arc_AcProvision() != ZOS_OK) {
        _outcome.reset();
        return refuse("Mtc.Provision", "UeProvision provision.");
    }
    return ZOS_OK;
}

MTC_CLI_STATUS statusOfReason(int accessReason) {
    switch (accessReason) {
    case ARC_REASON_DISCONNECTED:
        return MTC_CLI_ERR_DISCONNECTED;
    case ARC_REASON_ACCOUNT:
        return MTC_CLI_ERR_ACCOUNT;
    case ARC_REASON_NETWORK:
        return MTC_CLI_ERR_NETWORK;
    case ARC_REASON_DOMAIN:
        return MTC_CLI_ERR_DOMAIN;
    case ARC_REASON_SERVER_BUSY:
        return MTC_CLI_ERR_SERVER_BUSY;
    default:
        return MTC_CLI_ERR_OTHER;
    }
}

std::optional<ServiceAddress> Mtc_UeParseUrl(std::string_view url, uint16_t httpsPort) {
    constexpr std::string_view Separator = "://";
    const std::string scheme = toLower(url.substr(0, url.find(Separator)));
    if ((scheme != "http" && scheme != "https") || scheme.size() == url.size()) {
        mtcLog.error("UePraseUrl unknown protocol.");
        return std::nullopt;
    }
    url.remove_prefix(scheme.size() + Separator.size());
    const std::string_view authority = url.substr(0, url.find('/'));
    const std::string_view host = authority.substr(0, authority.find(':'));
    std::optional<uint16_t> port = scheme == "https" ? httpsPort : HttpPort;
    if (host != authority)
        port = parseNumber<uint16_t>(authority.substr(host.size() + 1));
    if (!port)
        return std::nullopt;
    return ServiceAddress{std::string(host), *port, std::string(url.substr(authority.size()))};
}

} // namespace rtc::mtc
