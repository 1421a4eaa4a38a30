#include "rtc/arc/ArcAccess.h"
#include "rtc/arc/ArcAgents.h"
#include "rtc/arc/ArcConfig.h"
#include "rtc/arc/ArcMedia.h"
#include "rtc/arc/ArcTask.h"
#include "rtc/external/src/User/User.h"
#include "rtc/src/util/Json.h"
#include "rtc/src/zos/Log.h"
#include "tests/rtc/zos/support/ZosRuntime.h"

#include <gtest/gtest.h>

TEST(Settings, TakeTheEnvironmentsValueAndRefuseWhatIsTooLong) {
    const support::ZosRuntime runtime;
    setenv("MIROVO_ARC_DOMAIN", "elsewhere.example", 1);
    EXPECT_EQ(Arc_CfgGetDomain(), "elsewhere.example");
    EXPECT_EQ(Arc_CfgGetPassword(), "907381");

    const std::tuple<int (*)(std::string_view), std::string (*)(), size_t> settings[] = {
        {Arc_CfgSetAccessEntry, Arc_CfgGetAccessEntry, 511}, {Arc_CfgSetAppKey, Arc_CfgGetAppKey, 127},
        {Arc_CfgSetUserUri, Arc_CfgGetUserUri, 127},         {Arc_CfgSetPassword, Arc_CfgGetPassword, 127},
        {Arc_CfgSetDomain, Arc_CfgGetDomain, 127},
    };
    for (char letter = 'a'; const auto& [set, get, longest] : settings) {
        const std::string text(longest, letter++);
        EXPECT_EQ(set(text), ZOS_OK);
        EXPECT_EQ(set(text + '!'), ZOS_FAILED);
        EXPECT_EQ(get(), text);
    }
}

TEST(Module, StartsOnceAndAgainAfterItsEnd) {
    const support::ZosRuntime runtime;
    EXPECT_EQ(Arc_AcOpen(), ZOS_FAILED);
    EXPECT_EQ(Arc_McOpen(), ARC_MC_NONE);
    EXPECT_TRUE(runtime.logged("ARC: ERROR: AcOpen invalid env."));

    Zos_CfgSetLogLevel(~0u);
    EXPECT_EQ(Arc_TaskStart(), ZOS_OK);
    EXPECT_EQ(Arc_TaskStart(), ZOS_OK);
    EXPECT_TRUE(runtime.logged("task not born or borned."));
    Arc_TaskStop();
    Arc_TaskStop();
    EXPECT_EQ(Arc_McOpen(), ARC_MC_NONE);
    EXPECT_FALSE(runtime.logged("Arc_McOpen"));

    Arc_CfgSetLogLevel(ZOS_LOG_ERROR | ZOS_LOG_FUNC);
    EXPECT_EQ(Arc_TaskStart(), ZOS_OK);
    EXPECT_EQ(Arc_McOpen(), ARC_MC_NONE);
    EXPECT_TRUE(runtime.logged("Arc_McOpen"));
    EXPECT_TRUE(runtime.logged("McCreate invalid client."));
}

TEST(Module, RefusesEverythingWithoutASession) {
    const support::ZosRuntime runtime;
    ASSERT_EQ(Arc_TaskStart(), ZOS_OK);
    Arc_CfgSetAccessEntry("");
    EXPECT_EQ(Arc_AcOpen(), ZOS_FAILED);
    EXPECT_TRUE(runtime.logged("AcInit create client."));

    const std::pair<int, std::string> results[] = {
        {Arc_AcProvision(), "AcGetConfig"},
        {Arc_AcSignIn(false), "AcSignIn"},
        {Arc_AcSignOut(), "AcSignOut"},
        {Arc_AcSetPushParm("{}"), "AcSetPushParm"},
        {Arc_AcSetPublicParm("a", "b"), "AcSetPublicParm"},
        {Arc_AcSetDevInfo(rtc::Json::object({{"a", "b"}})), "AcSetDevInfo"},
        {Arc_AcNetChanged(true), "AcNetChanged"},
        {Arc_AcRefresh(), "AcRefresh"},
        {Arc_AcWakeup(true), "AcWakeup"},
        {Arc_AcSetTcpMode(true), "AcSetTcpMode"},
    };
    for (const auto& [result, name] : results) {
        EXPECT_EQ(result, ZOS_FAILED) << name;
        EXPECT_TRUE(runtime.logged("ERROR: " + name + " no session.")) << name;
    }
    EXPECT_FALSE(Arc_AcRetainClient());
    EXPECT_FALSE(Arc_AcGetAgent(ArcUser));
    EXPECT_FALSE(Arc_AcGetConfig("Arc.Realm"));
    EXPECT_FALSE(Arc_AcGetAid());
    EXPECT_FALSE(Arc_AcGetUid());
}
