#include "rtc/src/client/App.h"

#include "rtc/mdm/Mdm.h"
#include "rtc/mme/Mme.h"
#include "rtc/mvc/Mvc.h"
#include "rtc/mvd/Mvd.h"
#include "rtc/src/client/CommandFile.h"
#include "rtc/src/client/ComponentStreams.h"
#include "rtc/src/client/VyxIos.h"
#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/toolbox/Text.h"
#include "rtc/src/zos/Log.h"
#include "rtc/src/zos/System.h"

#include <algorithm>
#include <utility>

namespace vyx {
namespace {

constexpr const char* BuildId = "ee07786(160510)";
constexpr std::chrono::seconds HeartBeat(10);

/// The "name" of "scheme:name@host".
std::string userIdOf(const std::string& uri) {
    const std::string rest = uri.substr(uri.find(':') + 1);
    return rest.substr(0, rest.find('@'));
}

bool isSvcFile(const std::string& path) {
    return path.find(".svc") != path.npos;
}

void useDirectory(const std::string& directory) {
    if (Zos_CfgGetLogDir().empty()) {
        Zos_CfgSetLogDir(directory);
        Mme_CfgSetLogDir(directory);
    }
    if (const std::string profiles = Mme_CfgGetProfDir(); profiles.empty() || profiles == ".")
        Mme_CfgSetProfDir(directory);
}

void stopRuntime() {
    Mdm_Stop();
    Mvd_Stop();
    Mvc_Stop();
    Mme_Stop();
    Zos_SysDestroy();
}

bool startRuntime() {
    Zos_CfgSetLogLevel(255);
    if (Zos_SysInit() != ZOS_OK) {
        logFailure(AppSource, "ZOS sys init failed ");
        return false;
    }
    Mme_CfgSetDumpDebug(true);
    Mme_CfgSetLogLevel(15);
    Mme_CfgSetTraceToLog(false);
    for (const auto& [start, failure] : {std::pair{&Mme_Start, "MME start failed "},
                                         {&Mvc_Start, "MVC start failed "},
                                         {&Mvd_Start, "MVD start failed "},
                                         {&Mdm_Start, "MDM start failed "}}) {
        if (start() != ZOS_OK) {
            logFailure(AppSource, failure);
            stopRuntime();
            return false;
        }
    }
    return true;
}

} // namespace

App& App::instance() {
    return rtc::immortal<App>();
}

App::App() : RoomOperations(rtc::immortal<ComponentStreams>()) {}

std::string App::GetVersion() {
    return rtc::formatText("%s-%d-%s", BuildId, 1, MediaProfile::MediaVersion);
}

int App::Initialize(const std::optional<std::string>& directory, VyxEventCb callback) {
    if (directory && !directory->empty())
        useDirectory(*directory);
    openLog(nextLogFile(Zos_CfgGetLogDir()));
    setLogMask(0xFFFF, false);
    const char* const failure = start(directory.has_value(), std::move(callback));
    if (!failure)
        return VyxOk;
    logFailure(AppSource, failure);
    Terminate();
    return VyxFailed;
}

const char* App::start(bool withRuntime, VyxEventCb callback) {
    const std::lock_guard lock(_lifeMutex);
    if (services().callbacks.hasEventCallback())
        return "already initialized";
    _runtimeStarted = withRuntime && startRuntime();
    if (withRuntime && !_runtimeStarted)
        return "init runtime failed ";
    ZOS_TASK_ID task = ZOS_TASK_NONE;
    if (Zos_ModTaskStart({.name = "Vyx"}, task) != ZOS_OK)
        return "create vyx task process";
    services().task = task;
    if (!_heartBeat.startPeriodic(task, HeartBeat, [this] { onHeartBeat(); }))
        return "start heart beat timer failed";
    services().callbacks.setEventCallback(callback ? std::move(callback) : VyxIosEventCallback);
    return nullptr;
}

void App::onHeartBeat() {
    if (const std::vector<std::string> rooms = roomIds(); !rooms.empty())
        Vyx_CmdFileRun(rooms.back(), userIdOf(GetUri()));
    flushLog();
}

void App::Terminate() {
    const std::lock_guard lock(_lifeMutex);
    const ZOS_TASK_ID task = services().task.exchange(ZOS_TASK_NONE);
    _heartBeat.stop();
    disconnect();
    _dravel.close();
    if (task != ZOS_TASK_NONE)
        Zos_ModTaskStop(task);
    _statisticsFiles.stopAll();
    closeSvcFile();
    _deviceTests.stop(DeviceType::Microphone);
    _deviceTests.stop(DeviceType::Speaker);
    if (std::exchange(_runtimeStarted, false))
        stopRuntime();
    closeLog();
}

int App::Config(const std::string& uri, const std::optional<std::string>& dravelAddress, VyxSendCb sendSignal,
                VyxSendCb sendMedia) {
    if (dravelAddress && (!sendSignal || !sendMedia)) {
        sendSignal = _dravel.sender(true);
        sendMedia = _dravel.sender(false);
    }
    if (const int result = configure(uri, std::move(sendSignal), std::move(sendMedia)); result != VyxOk)
        return result;
    _dravel.close();
    return !dravelAddress || _dravel.open(uri, *dravelAddress, std::bind_front(&App::RecvData, this)) ? VyxOk
                                                                                                      : VyxFailed;
}

int App::OpenFileAsCamera(const std::string& path) {
    if (!isSvcFile(path))
        return Mvd_FilePlayAsCamera(path, MVC_STREAM_NONE, true) == ZOS_OK ? VyxOk : VyxFailed;
    const std::lock_guard lock(_svcMutex);
    if (_svcPlayer)
        return VyxFailed;
    _svcPlayer = SvcPlayer::open(path);
    return _svcPlayer ? VyxOk : VyxFailed;
}

void App::CloseFile(const std::string& path) {
    if (isSvcFile(path))
        closeSvcFile();
    else
        Mvd_FilePlayStop(path);
}

void App::closeSvcFile() {
    const std::lock_guard lock(_svcMutex);
    _svcPlayer.reset();
}

int App::StartStatistics(const std::string& roomId, const std::string& fileName, int intervalMs,
                         const std::string& actorIds) {
    return _statisticsFiles.start(services().task, roomId, fileName, intervalMs, actorIds) ? VyxOk : VyxFailed;
}

int App::SetAgc(bool enable, int level) {
    const uint32_t belowFullScale = 20 - std::clamp(level, 0, 100) / 5;
    const bool done = Mvc_DspSetAgcEnable(enable) == ZOS_OK && (!enable || Mvc_DspSetAgcTgt(belowFullScale) == ZOS_OK);
    return done ? VyxOk : VyxFailed;
}

int App::GetSpeakerLevel() {
    uint32_t level = 0;
    return Mvc_SpkGetLv(MVC_STREAM_ALL, level) == ZOS_OK ? int(level) : 0;
}

} // namespace vyx
