#include "rtc/arc/ArcAccess.h"

#include "Common/Application.h"
#include "rtc/arc/AccessSession.h"
#include "rtc/arc/ArcConfig.h"
#include "rtc/arc/ArcLog.h"
#include "rtc/arc/Module.h"
#include "rtc/src/util/Json.h"

using namespace rtc::arc;

namespace {

/// How a function that needs the session begins.
std::shared_ptr<AccessSession> enter(const char* function = __builtin_FUNCTION()) {
    trace(function);
    auto session = Module::findSession();
    if (!session)
        Arc_LogErrStr("%s no session.", shortName(function));
    return session;
}

void* address(const std::shared_ptr<AccessSession>& session) {
    return session.get();
}

std::optional<std::string> knownId(Common::String (AccessSession::*get)(),
                                   const char* function = __builtin_FUNCTION()) {
    trace(function);
    const auto session = Module::findSession();
    if (!session) {
        Arc_LogInfoStr("%s no client.", shortName(function));
        return std::nullopt;
    }
    const std::string id = (*session.*get)().str();
    Arc_LogInfoStr("%s %s.", shortName(function), id.c_str());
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
    trace();
    const auto module = Module::find();
    if (!module)
        Arc_LogErrStr("AcOpen invalid env.");
    return Zos_Result(module && module->openSession());
}

void Arc_AcClose() {
    trace();
    if (const auto module = Module::find(); !module || !module->closeSession())
        Arc_LogDbgStr("AcClose already closed.");
}

Common::Handle<Client::Client> Arc_AcRetainClient() {
    trace();
    const auto session = Module::findSession();
    if (!session) {
        Arc_LogInfoStr("AcRetainClient no client.");
        return nullptr;
    }
    Arc_LogInfoStr("AcRetainClient %p.", address(session));
    return session->client();
}

void Arc_AcReleaseClient(Common::Handle<Client::Client> client) {
    trace();
    const auto session = Module::findSession();
    if (!session)
        Arc_LogErrStr("AcReleaseClient no client.");
    else if (session->client() == client)
        Arc_LogInfoStr("AcReleaseClient %p.", address(session));
    else
        Arc_LogDbgStr("AcReleaseClient old client.");
}

int Arc_AcProvision() {
    trace();
    const auto session = Module::findSession();
    if (!session) {
        Arc_LogErrStr("AcGetConfig no session.");
        return ZOS_FAILED;
    }
    session->client()->startGetConfigs();
    Arc_LogInfoStr("AcGetConfig %p.", address(session));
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
        Arc_LogInfoStr("AcGetConfig %p %s no value.", address(session), key.c_str());
        return std::nullopt;
    }
    Arc_LogInfoStr("AcGetConfig %p %s:%s.", address(session), key.c_str(), value.c_str());
    return value.str();
}

int Arc_AcSignIn(bool force) {
    const auto session = enter();
    return Zos_Result(session && session->signIn(force));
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
        Arc_LogErrStr("AcSetPushParm session %p invalid state %d.", address(session), state);
        return ZOS_FAILED;
    }
    const auto object = rtc::Json::parse(json);
    if (!object || !object->isObject()) {
        Arc_LogErrStr("AcSetPushParm session %p parse.", address(session));
        return ZOS_FAILED;
    }
    session->client()->setClientPropertys(propertiesOf(*object));
    Arc_LogInfoStr("AcSetPushParm.");
    return ZOS_OK;
}

int Arc_AcSetPublicParm(std::string_view name, std::string_view value) {
    const auto session = enter();
    if (!session)
        return ZOS_FAILED;
    session->client()->setClientProperty(name, value);
    const std::string shown(name.ends_with("Token") ? "***" : value);
    Arc_LogInfoStr("AcSetPublicParm %s <%s>.", std::string(name).c_str(), shown.c_str());
    return ZOS_OK;
}

int Arc_AcSetDevInfo(const rtc::Json& info) {
    if (info.members().empty()) {
        trace();
        Arc_LogErrStr(info.isObject() ? "AcSetDevInfo no device info." : "AcSetDevInfo no info.");
        return ZOS_FAILED;
    }
    const auto session = enter();
    if (!session)
        return ZOS_FAILED;
    Common::StrStrMap properties = propertiesOf(info);
    properties["DeviceInfo.device_id"] = Arc_CfgGetDeviceId();
    session->client()->setClientPropertys(properties);
    Arc_LogInfoStr("AcSetDevInfo.");
    return ZOS_OK;
}

int Arc_AcNetChanged(bool available) {
    const auto session = enter();
    if (!session)
        return ZOS_FAILED;
    if (available)
        session->client()->setNetworkChanged();
    else
        session->onNetworkLost();
    Arc_LogInfoStr("AcNetChanged session %p.", address(session));
    return ZOS_OK;
}

int Arc_AcRefresh() {
    const auto session = enter();
    if (!session)
        return ZOS_FAILED;
    if (const ARC_AC_STATE state = session->state(); state != ARC_AC_IDLE) {
        session->client()->checkRequests();
        Arc_LogInfoStr("AcRefresh session %p state %d.", address(session), state);
    } else {
        Arc_LogInfoStr("AcRefresh session %p in idle.", address(session));
    }
    return ZOS_OK;
}

int Arc_AcWakeup(bool awake) {
    const auto session = enter();
    if (!session)
        return ZOS_FAILED;
    const char* mode = awake ? "awake" : "nap";
    Arc_LogInfoStr("AcWakeup session before %p %s.", address(session), mode);
    session->client()->setClientBackground(!awake);
    Arc_LogInfoStr("AcWakeup session %p %s.", address(session), mode);
    return ZOS_OK;
}

int Arc_AcSetTcpMode(bool on) {
    const auto session = enter();
    const auto application = session ? session->client()->getApplication() : nullptr;
    if (!application)
        return ZOS_FAILED;
    application->setConfig("global.NetEmulator.Udp.SendLoss", on ? "1000" : "0");
    Arc_LogInfoStr("AcSetTcpMode %s tcp mode.", on ? "enable" : "disable");
    return ZOS_OK;
}
