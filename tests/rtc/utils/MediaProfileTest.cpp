#include "rtc/src/utils/MediaProfile.h"

#include "rtc/src/utils/SrtpKeys.h"
#include "tests/support/TempDir.h"

#include <gmock/gmock.h>

namespace {

using namespace vyx;

TEST(VyxConfig, AFileIsLaidOverTheDefaultsLineByLine) {
    const support::TempDir folder;
    support::writeFile(folder / "c", "[any]\nnack.history.time=1\nnack.history.time= 500ms\r\n;nack.request.enable=0\n"
                                     "nack.high.rtt.threshold =1\nfec.audio.enable=\nfec.video.enable=");
    VyxConfig config;
    ASSERT_TRUE(config.GetConfigFromFile(folder / "c"));
    EXPECT_EQ(config.nackHistoryTime, 500u);
    EXPECT_TRUE(config.nackRequests);
    EXPECT_EQ(config.nackHighRttThreshold, 800u);
    EXPECT_FALSE(config.audioFec);
    EXPECT_TRUE(config.videoFec);
}

TEST(VyxConfig, AMissingFileIsWrittenOnlyOnRequest) {
    const support::TempDir folder;
    EXPECT_FALSE(VyxConfig().GetConfigFromFile(folder / "c"));
    EXPECT_FALSE(std::filesystem::exists(folder / "c"));
    EXPECT_TRUE(VyxConfig().GetConfigFromFile(folder / "c", true));
    const std::string written = support::readFile(folder / "c");
    EXPECT_EQ(std::ranges::count(written, '\n'), 19 * 3);
    EXPECT_THAT(written, testing::StartsWith(";negative means bitRate will change by bitRate control, otherwise use "
                                             "fixed bitrate, kbps\nbitrate.client.fixed.download=-1\n\n"));
}

TEST(MediaProfile, TheFileChoosesGradeAndProtection) {
    const support::TempDir folder;
    MediaProfile profile;
    for (const auto& [grade, total] : {std::pair{"2", 2'000'000}, {"3", 800'000}, {"1", 2'000'000}, {"-1", 800'000}}) {
        support::writeFile(folder / "c", std::string("fec.audio.enable=0\nprofile.video.quality.layer=") + grade);
        profile.LoadConfig(folder / "c");
        EXPECT_EQ(profile.getVideoLayersProfile().totalBitrate, total) << grade;
    }
    EXPECT_FALSE(profile.getAudioProfile().fec);
    EXPECT_EQ(profile.getScreenLayersProfile().totalBitrate, 500'000);
    EXPECT_EQ(profile.getAudioBitrate(), 17'600);
    EXPECT_EQ(profile.getDeliverLayersProfile().width, 848);
    profile.setDeliverLayer(-1);
    EXPECT_EQ(profile.getDeliverLayersProfile().width, 640);
}

TEST(SrtpKeys, AreThirtyLettersAndNeverTheSame) {
    const SrtpKeys keys = SrtpKeys::draw();
    EXPECT_THAT(keys.toJson().write(),
                testing::MatchesRegex(R"(\{"aud":"[a-z]{30}","scr":"[a-z]{30}","vid":"[a-z]{30}"\})"));
    EXPECT_NE(keys.audio, keys.video);
    EXPECT_NE(keys.audio, SrtpKeys::draw().audio);
}

} // namespace
