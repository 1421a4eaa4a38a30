#include "rtc/mtc/api/MtcClient.h"

#include "rtc/arc/ArcAccess.h"
#include "rtc/arc/ArcConfig.h"
#include "rtc/mtc/api/AccountDatabase.h"
#include "rtc/mtc/api/Environment.h"
#include "rtc/mtc/api/Login.h"
#include "rtc/mtc/features/Features.h"
#include "rtc/mtc/features/SignIn.h"
#include "rtc/mvc/MvcSounds.h"
#include "rtc/sessions/msf/Msf.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/profiles/MediaProfile.h"
#include "rtc/sessions/profiles/Msp.h"
#include "rtc/sessions/profiles/TerminalProfile.h"
#include "rtc/sessions/rme/Rme.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/src/toolbox/Text.h"
#include "rtc/src/util/Files.h"

using namespace rtc;
using mtc::environment;

namespace {

bool canNameFolder(const std::string& name) {
    // The last three are the stack's own folders, which lie beside the users'.
    for (const char* taken : {".", "..", "temp", "upload", "vexd"}) {
        if (name == taken)
            return false;
    }
    return name.find('/') == std::string::npos && name.find('\0') == std::string::npos;
}

std::string folderOf(const std::string& user) {
    return user.empty() ? Mtc_ProfGetDir() : Mtc_ProfGetDir() + "/" + user;
}

std::string profileFileOf(const std::string& user) {
    return folderOf(user) + "/provision-v1.xml";
}

void prepareTempFolder(mtc::Environment& env) {
    env.tempFolder = env.provisions.tempFolder.empty() ? env.profilesFolder + "/temp" : env.provisions.tempFolder;
    Zos_DirMake(env.tempFolder);
    Zos_DirClean(env.tempFolder);
}

void loadProfile(const std::string& user) {
    Msp_DbInit();
    Mnp_DbInit();
    Mtp_DbInit();
    Mtc_DbInit();
    if (user.empty())
        mtcLog.info("ProfSelect choice single user ok");
    else
        mtcLog.info("ProfSelect choice <%s> ok", user.c_str());
    Msp_DbLoad(profileFileOf(user));
}

int chooseAccessEntry() {
    const std::string servers = Mtc_DbGetValue(MTC_DB_SERVER).value_or("");
    if (servers.empty()) {
        mtcLog.warn("client no server, use default <%s>", Arc_CfgGetAccessEntry().c_str());
        return ZOS_OK;
    }
    const auto entry = mtc::accessEntryOf(servers);
    if (!entry || Arc_CfgSetAccessEntry(*entry) != ZOS_OK)
        return mtcLog.failure("client invalid server %s.", servers.c_str());
    mtcLog.info("client server %s", entry->c_str());
    return ZOS_OK;
}

} // namespace

std::optional<std::string> mtc::accessEntryOf(std::string_view servers) {
    constexpr size_t ShortestEntry = 6;
    constexpr size_t FullLength = 502;
    std::string endpoints;
    const std::string identity = "AccessEntry:";
    for (const std::string_view entry : split(servers, ';')) {
        const auto parts = split(entry, ':');
        if (entry.size() < ShortestEntry || parts.size() < 3 || parts[0].size() < 2 || parts[1].empty() ||
            parts[2].empty() || identity.size() + endpoints.size() >= FullLength)
            break;
        endpoints += std::string(parts[0]) + " -h " + std::string(parts[1]) + " -p " + std::string(parts[2]);
        if (parts.size() > 3)
            endpoints += " " + std::string(parts[3].data(), entry.data() + entry.size());
        endpoints += ";";
    }
    return endpoints.empty() ? std::nullopt : std::optional(identity + endpoints);
}

int Mtc_CliOpen(const std::string& userName) {
    mtc::Environment& env = environment();
    if (!env.isInitialised)
        return mtcLog.failure("client not init.");
    if (env.user == userName && Zos_FileIsExist(profileFileOf(userName)))
        return ZOS_OK;
    Mtc_CliClose();

    prepareTempFolder(env);
    if (!canNameFolder(userName) || Zos_DirMake(folderOf(userName)) != ZOS_OK)
        return mtcLog.failure("ProfSelect <%s> without profile(%s).", userName.c_str(), env.profilesFolder.c_str());
    loadProfile(userName);
    Rsd_Start([](const RsdNtfn& notification) { environment().login->onNotification(notification); });
    env.provisions.setCurrentUser(userName);
    env.user = userName;
    mtcLog.info("open client ok.");
    return ZOS_OK;
}

void Mtc_CliClose() {
    mtc::Environment& env = environment();
    if (!env.user)
        return;
    Mtc_CliStop();
    Zos_LogFlush();
    Mtc_ProfSaveProv();
    Msp_DbDestroy();
    Rsd_Stop();
    env.user.reset();
    mtcLog.info("close client ok.");
}

int Mtc_CliStart() {
    mtc::Environment& env = environment();
    if (!env.user)
        return mtcLog.failure("client not init or open.");
    if (env.signIn)
        return ZOS_OK;

    Msp_DbNotify(MSP_NEW_BORN);
    if (chooseAccessEntry() != ZOS_OK)
        return ZOS_FAILED;
    if (Arc_AcOpen() != ZOS_OK)
        return mtcLog.failure("start arc failed.");
    Arc_AcSetTcpMode(env.provisions.tcpMode != 0);
    if (Msf_TaskStart() != ZOS_OK) {
        Arc_AcClose();
        return mtcLog.failure("start service failed.");
    }
    Rme_RingSetDir(env.provisions.ringFolder);
    env.signIn = std::make_shared<mtc::SignIn>();
    mtc::startFeatures(mtc::FeatureSpan::Client);
    mtcLog.info("start client ok.");
    return ZOS_OK;
}

void Mtc_CliStop() {
    mtc::Environment& env = environment();
    if (!env.signIn)
        return;
    mtc::stopFeatures(mtc::FeatureSpan::Login);
    mtc::stopFeatures(mtc::FeatureSpan::Client);
    Rme_SndStop(MVC_SOUND_ALL);
    mtc::stopFeatures(mtc::FeatureSpan::Enablers);
    Msf_TaskStop();
    env.signIn.reset();
    Arc_AcClose();
    mtcLog.info("stop client ok.");
}

int Mtc_ProfSaveProv() {
    const auto& user = environment().user;
    if (!user || Msp_DbFlush(profileFileOf(*user)) != ZOS_OK)
        return mtcLog.failure("save provision.");
    mtcLog.info("save provision.");
    return ZOS_OK;
}

std::optional<std::string> Mtc_ProfGetCurUser() {
    return environment().user;
}

std::string Mtc_ProfGetDir() {
    return environment().profilesFolder;
}

std::string Mtc_ProfGetTempDir() {
    return environment().tempFolder;
}
