#pragma once

#include "rtc/mme/Mme.h"
#include "rtc/mvc/Mvc.h"
#include "rtc/mvc/MvcwModule.h"
#include "tests/rtc/mvc/recorded/RecordingEngine.h"
#include "tests/rtc/mvc/support/StatisticsValue.h"
#include "tests/rtc/zos/support/ZosRuntime.h"

#include <gmock/gmock.h>

#include <utility>

/// The voice component on a RecordingEngine and a frozen clock.
class RecordedVoice : public testing::Test {
protected:
    using Calls = std::vector<std::string>;

    RecordedVoice() {
        Mme_CfgSetLogDir(runtime.folder.path().string());
        Mme_CfgSetProfDir(runtime.folder.path().string());
        rtc::mvc::start([this] {
            auto made = std::make_unique<qivmme::RecordingEngine>();
            engine = made.get();
            return made;
        });
        Mvc_EvntSetCallback([this](const MvcEvnt& event) { events.push_back(event); });
    }
    ~RecordedVoice() override { Mvc_Stop(); }

    static MVC_STREAM_ID open(bool suspend = false) {
        MVC_STREAM_ID id = MVC_STREAM_NONE;
        Mvc_OpenE([](MVC_STREAM_ID, rtc::ByteSpan, bool) { return ZOS_OK; }, suspend, id);
        return id;
    }

    /// For the operations that have no flat function. No other thread uses them here.
    static rtc::mvc::MvcwEngine& voice() {
        return *rtc::mvc::enter().get([](rtc::mvc::MvcwEngine& running) { return &running; });
    }
    static rtc::mvc::MvcwStrm& stream(MVC_STREAM_ID id) { return *voice().streams.find(id); }

    /// Those since this was last asked.
    Calls takeCalls() { return std::exchange(engine->calls, {}); }
    void pass(std::chrono::milliseconds time) { runtime.loop().runFor(clock, time); }

    rtc::DrivenClock clock;
    support::ZosRuntime runtime;
    qivmme::RecordingEngine* engine = nullptr;
    std::vector<MvcEvnt> events;
};
