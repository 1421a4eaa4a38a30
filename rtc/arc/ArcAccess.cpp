#include "rtc/arc/ArcAccess.h"

#include "Common/Application.h"
#include "rtc/arc/AccessSession.h"
#include "rtc/arc/ArcConfig.h"
#include "rtc/arc/ArcLog.h"
#include "rtc/arc/ArcSlot.h"
#include "rtc/src/util/Json.h"

using namespace rtc::arc;

namespace {

/// How a function that needs the session begins.
std::shared_ptr<AccessSession> enter(const char* function = __builtin_FUNCTION()) {
    arcLog.trace(function);
    auto session = findSession();
    if (!session)
        arcLog.error("%s no session.", rtc::shortName(function));
    return session;
}

void publishState(ARC_AC_STATE state, ARC_AC_REASON reason) {
    if (Zos_ModPubEvnt(kArcAcEvntStateChanged, {state, reason}) != ZOS_OK)
        arcLog.error("AcPubStateChanged publish.");
}

AccessSession::Credentials configuredCredentials() {
    return {Arc_CfgGetUserUri(), Arc_CfgGetPassword(), Arc_CfgGetAppId(), Arc_CfgGetDeviceId(), Arc_CfgGetSessIdMode()};
}

void* address(const std::shared_ptr<AccessSession>& session) {
    return session.get();
}

std::optional<std::string> knownId(Common::String (AccessSession::*get)(),
                                   const char* function = __builtin_FUNCTION()) {
    arcLog.trace(function);
    const auto session = findSession();
    if (!session) {
        arcLog.info("%s no client.", rtc::shortName(function));
        return std::nullopt;
    }
    const std::string id = (*session.*get)().str();
    arcLog.info("%s %s.", rtc::shortName(function), id.c_str());
    return id.empty() ? std::nullopt : std::optional(id);
}

Common::StrStrMap propertiesOf(const rtc::Json& object) {
    Common::StrStrMap properties;
    for (const auto& [name, value] : object.members())
        properties[name] = value.isString() ? value.asString() : value.print();
    return properties;
}

} // namespace

int Arc_AcOpen() {
    arcLog.trace();
    const auto module = findModule();
    if (!module)
        return arcLog.failure("AcOpen invalid env.");
    return Zos_Result(module->openSession({Arc_CfgGetAccessEntry(), Arc_CfgGetAppKey(), module->task, publishState}));
}

void Arc_AcClose() {
    arcLog.trace();
    if (const auto module = findModule(); !module || !module->closeSession())
        arcLog.debug("AcClose already closed.");
}

Common::Handle<Client::Client> Arc_AcRetainClient() {
    arcLog.trace();
    const auto session = findSession();
    if (!session) {
        arcLog.info("AcRetainClient no client.");
        return nullptr;
    }
    arcLog.info("AcRetainClient %p.", address(session));
    return session->client();
}

void Arc_AcReleaseClient(Common::Handle<Client::Client> client) {
    arcLog.trace();
    const auto session = findSession();
    if (!session)
        arcLog.error("AcReleaseClient no client.");
    else if (session->client() == client)
        arcLog.info("AcReleaseClient %p.", address(session));
    else
        arcLog.debug("AcReleaseClient old client.");
}

int Arc_AcProvision() {
    arcLog.trace();
    const auto session = findSession();
    if (!session) {
        arcLog.error("AcGetConfig no session.");
        return ZOS_FAILED;
    }
    session->client()->startGetConfigs();
    arcLog.info("AcGetConfig %p.", address(session));
    return ZOS_OK;
}

std::optional<std::string> Arc_AcGetConfig(std::string_view name) {
    const auto session = enter();
    if (!session)
        return std::nullopt;
    const Common::String key = name;
    const Common::String value =
        key == "Arc.Realm" ? session->client()->getDomainName() : session->client()->getConfig(key);
    if (value.empty()) {
        arcLog.info("AcGetConfig %p %s no value.", address(session), key.c_str());
        return std::nullopt;
    }
    arcLog.info("AcGetConfig %p %s:%s.", address(session), key.c_str(), value.c_str());
    return value.str();
}

int Arc_AcSignIn(bool force) {
    const auto session = enter();
    return Zos_Result(session && session->signIn(configuredCredentials(), force));
}

int Arc_AcSignOut() {
    const auto session = enter();
    return Zos_Result(session && session->signOut());
}

std::optional<std::string> Arc_AcGetAid() {
    return knownId(&AccessSession::accountId);
}

std::optional<std::string> Arc_AcGetUid() {
    return knownId(&AccessSession::userId);
}

int Arc_AcSetPushParm(std::string_view json) {
    const auto session = enter();
    if (!session)
        return ZOS_FAILED;
    if (const ARC_AC_STATE state = session->state(); state != ARC_AC_CONNED) {
        arcLog.error("AcSetPushParm session %p invalid state %d.", address(session), state);
        return ZOS_FAILED;
    }
    const auto object = rtc::Json::parse(json);
    if (!object || !object->isObject()) {
        arcLog.error("AcSetPushParm session %p parse.", address(session));
        return ZOS_FAILED;
    }
    session->client()->setClientPropertys(propertiesOf(*object));
    arcLog.info("AcSetPushParm.");
    return ZOS_OK;
}

int Arc_AcSetPublicParm(std::string_view name, std::string_view value) {
    const auto session = enter();
    if (!session)
        return ZOS_FAILED;
    session->client()->setClientProperty(name, value);
    const std::string shown(name.ends_with("Token") ? "***" : value);
    arcLog.info("AcSetPublicParm %s <%s>.", std::string(name).c_str(), shown.c_str());
    return ZOS_OK;
}

int Arc_AcSetDevInfo(const rtc::Json& info) {
    if (info.members().empty()) {
        arcLog.trace();
        arcLog.error(info.isObject() ? "AcSetDevInfo no device info." : "AcSetDevInfo no info.");
        return ZOS_FAILED;
    }
    const auto session = enter();
    if (!session)
        return ZOS_FAILED;
    Common::StrStrMap properties = propertiesOf(info);
    properties["DeviceInfo.device_id"] = Arc_CfgGetDeviceId();
    session->client()->setClientPropertys(properties);
    arcLog.info("AcSetDevInfo.");
    return ZOS_OK;
}

std::set<std::pair<std::string, std::string>> Arc_AcGetPeers() {
    const auto session = findSession();
    const auto application = session ? session->client()->getApplication() : nullptr;
    std::set<std::pair<std::string, std::string>> peers;
    if (application)
        for (const auto& [address, source] : application->getPeers())
            peers.emplace(address.str(), source.str());
    return peers;
}

int Arc_AcNetChanged(bool available) {
    const auto session = enter();
    if (!session)
        return ZOS_FAILED;
    if (available)
        session->client()->setNetworkChanged();
    else
        session->onNetworkLost();
    arcLog.info("AcNetChanged session %p.", address(session));
    return ZOS_OK;
}

int Arc_AcRefresh() {
    const auto session = enter();
    if (!session)
        return ZOS_FAILED;
    if (const ARC_AC_STATE state = session->state(); state != ARC_AC_IDLE) {
        session->client()->checkRequests();
        arcLog.info("AcRefresh session %p state %d.", address(session), state);
    } else {
        arcLog.info("AcRefresh session %p in idle.", address(session));
    }
    return ZOS_OK;
}

int Arc_AcWakeup(bool awake) {
    const auto session = enter();
    if (!session)
        return ZOS_FAILED;
    const char* mode = awake ? "awake" : "nap";
    arcLog.info("AcWakeup session before %p %s.", address(session), mode);
    session->client()->setClientBackground(!awake);
    arcLog.info("AcWakeup session %p %s.", address(session), mode);
    return ZOS_OK;
}

int Arc_AcSetTcpMode(bool on) {
    const auto session = enter();
    const auto application = session ? session->client()->getApplication() : nullptr;
    if (!application)
        return ZOS_FAILED;
    application->setConfig("global.NetEmulator.Udp.SendLoss", on ? "1000" : "0");
    arcLog.info("AcSetTcpMode %s tcp mode.", on ? "enable" : "disable");
    return ZOS_OK;
}
