#include "rtc/mvd/MvdModule.h"

#include "rtc/mme/MmeCommands.h"
#include "rtc/mme/MmeConfig.h"
#include "rtc/mme/common/TraceSetup.h"
#include "rtc/mvd/Module.h"
#include "rtc/mvd/MvdCommands.h"
#include "rtc/mvd/MvdProvisioning.h"

using namespace rtc::mvd;
using qivmme::VideoEngine;

int Mvd_Start() {
    const auto create = [](const rtc::ModuleTask& task) {
        auto engine = VideoEngine::Create();
        return engine ? std::make_unique<MvdwEngine>(std::move(engine), task) : nullptr;
    };
    return videoModule().start(create, [] {
        Mme_CfgSetTraceListener(Mvdw_SetTrace);
        Mme_CmdRegister(rtc::videoCommands());
        Mme_ApplyVideoGlobalCfg();
        rtc::mvdLog.info("MVD has actual function.");
    });
}

void Mvd_Stop() {
    videoModule().stop();
}

ZOS_TASK_ID Mvd_GetTaskId() {
    return videoModule().taskId();
}

int Mvdw_SetTrace(std::optional<std::string_view> name, uint32_t level) {
    const auto setUp = [&](MvdwEngine&) {
        // An empty name leaves the file as it is.
        if (!name || !name->empty() || level != 0)
            rtc::setEngineTrace(name.value_or(""), level);
        return ZOS_OK;
    };
    return enter().run(setUp).result();
}
