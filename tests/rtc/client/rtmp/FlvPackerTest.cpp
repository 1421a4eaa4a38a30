#include "rtc/src/client/rtmp/FlvPacker.h"

#include "rtc/src/toolbox/Text.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct Flv : testing::Test {
    bool video(const std::string& hex, uint32_t ms, bool last) { return packer.addH264(*rtc::fromHex(hex), ms, last); }
    bool audio(const std::string& hex, uint32_t ms) { return packer.addAac(*rtc::fromHex(hex), ms); }

    std::vector<std::string> sent;
    vyx::FlvPacker packer{[this](const vyx::FlvMessage& message) {
        sent.push_back(std::to_string(message.timestampMs) + " " + rtc::toHex(message.body));
    }};
};

TEST_F(Flv, ParameterSetsTravelOnlyInTheSequenceHeaderBeforeAKeyFrame) {
    EXPECT_TRUE(video("6742c01eaa", 0, false));
    EXPECT_FALSE(video("67" + std::string(100, 'f'), 0, false));
    video("68ce", 0, false);
    video("6501", 10, false);
    video("6502", 10, true);
    video("4103", 43, true);
    video("6504", 76, true);
    EXPECT_THAT(sent, ElementsAre("10 17000000000142c01effe100056742c01eaa01000268ce",
                                  "10 1701000000000000026501000000026502", "43 2701000000000000024103",
                                  "76 1701000000000000026504"));
}

TEST_F(Flv, TheFirstSoundFrameGivesTheSequenceHeader) {
    EXPECT_FALSE(audio("fff154400000", 0));
    EXPECT_FALSE(audio("fff1504000000001", 0));
    audio("fff1544000000001", 5);
    audio("fff1544000000002", 37);
    EXPECT_THAT(sent, ElementsAre("5 ae001288", "5 ae0101", "37 ae0102"));
}

} // namespace
