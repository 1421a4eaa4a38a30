#include "rtc/mvc/MvcModule.h"

#include "rtc/mvc/MvcCommands.h"
#include "rtc/mvc/MvcForVideo.h"
#include "rtc/mvc/MvcProvisioning.h"
#include "rtc/mvc/MvcwModule.h"
#include "rtc/src/zos/Slots.h"

namespace rtc::mvc {
namespace {

constexpr uint32_t MvcSlot = 81;

struct MvcEnv {
    MediaModule<MvcwEngine> module{mvcLog, "MVC"};
    ChannelDirectory directory;
    std::atomic<bool> hasRun = false;
};

/// It is never detached.
MvcEnv& environment() {
    static MvcEnv& attached = *Zos_SysEnvObtain<MvcEnv>(MvcSlot);
    return attached;
}

} // namespace

int start(const std::function<std::unique_ptr<qivmme::VoiceEngine>()>& create) {
    const auto makeEngine = [&](const ModuleTask& task) {
        auto voice = create();
        return voice ? std::make_unique<MvcwEngine>(std::move(voice), task, environment().directory) : nullptr;
    };
    return environment().module.start(makeEngine, [] {
        environment().hasRun = true;
        Mme_CmdRegister(voiceCommands());
        Mme_ApplyAudioGlobalCfg();
        mvcLog.info("MVC %s actual function.", "has");
    });
}

ModuleCall<MvcwEngine> enter(const char* function, const char* notRunning) {
    return environment().module.enter(function, notRunning);
}

} // namespace rtc::mvc

using namespace rtc::mvc;

int Mvc_Stop() {
    environment().module.stop();
    return Zos_Result(environment().hasRun);
}

ZOS_TASK_ID Mvc_GetTaskId() {
    return environment().module.taskId();
}

int Mvc_EvntSetCallback(MVC_EVNT_CALLBACK callback) {
    const bool isSet = callback != nullptr;
    const auto set = [&](MvcwEngine& engine) {
        engine.listeners.setCallback(std::move(callback));
        return ZOS_OK;
    };
    return enter().run(set).log("set %s.", isSet ? "callback" : "none");
}

int Mvcw_GetVoeChannel(MVC_STREAM_ID id, qivmme::VoiceEngine*& engine, int& channel) {
    engine = environment().directory.engine();
    channel = environment().directory.channelOf(id);
    return Zos_Result(engine != nullptr);
}

int Mvcw_GetCodecByType(uint32_t fileType, qivmme::AudioCodec& codec) {
    const auto found = environment().directory.codecByType(fileType);
    if (found)
        codec = *found;
    return Zos_Result(found.has_value());
}
