#include "tests/rtc/mvc/recorded/RecordedVoice.h"

namespace {

using support::valueInRow;
using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
using Codecs = RecordedVoice;
namespace row = rtc::mvc::row;

TEST(CodecNames, AreMatchedWholeButForThreeFamilies) {
    for (const auto& [name, id] : {std::pair("PCMU", 0),
                                   {"G726-40", 10},
                                   {"opus", 29},
                                   {"red", 32},
                                   {"CN16", 12},
                                   {"AAC-LD", 5},
                                   {"AMR", 20},
                                   {"AMRx", 21},
                                   {"amr", 255},
                                   {"parityfec", 255},
                                   {"", 255}})
        EXPECT_EQ(GetCdcEncoding(name), id) << name;
}

TEST(CodecRecords, AreRoundedToWhatTheCodecCanDo) {
    const struct {
        const char* name;
        uint32_t time, rate;
        std::optional<std::pair<uint32_t, uint32_t>> rounded;
    } cases[] = {
        {"G723", 50, 5301, {{30, 6300}}},
        {"AMR", 10, 8000, {{20, 10200}}},
        {"AMR", 40, 99999, {{40, 12200}}},
        {"AMR-WB", 20, 20000, {{20, 23050}}},
        {"opus", 70, 1, {{60, 1}}},
        {"AAC", 40, 1, {{32, 1}}},
        {"iLBC", 30, 1, {{30, 1}}},
        {"iLBC", 25, 1, {}},
        {"iSAC", 40, 1, {}},
        {"G729AB", 20, 1, {}},
    };
    for (const auto& [name, time, rate, rounded] : cases) {
        MvcCdcCfg codec{.name = name, .packetTime = time, .bitRate = rate};
        const bool refused = rtc::mvc::normalise(codec).has_value();
        EXPECT_EQ(refused ? std::nullopt : std::optional(std::pair(codec.packetTime, codec.bitRate)), rounded) << name;
    }
}

TEST_F(Codecs, TwoCodecsSwapTheirPayloadTypes) {
    const MVC_STREAM_ID id = open();
    MvcCdcCfg codec;
    Mvc_GetCdc(id, "opus", codec);
    codec.payloadType = 0;
    takeCalls();
    ASSERT_EQ(Mvc_SetCdc(id, codec), ZOS_OK);

    EXPECT_THAT(takeCalls(), ElementsAre("SetRecPayloadType(0,PCMU/116)", "SetRecPayloadType(0,opus/0)"));
    Mvc_GetSendCdc(id, codec);
    EXPECT_EQ(codec.name, "opus");
    Mvc_GetCdc(open(), "opus", codec);
    EXPECT_EQ(codec.payloadType, 116u) << "another stream has a table of its own";
    EXPECT_EQ(Mvc_GetCdc(id, "G722", codec), ZOS_FAILED) << "this engine doesn't have it";
}

TEST_F(Codecs, RedundancyStaysOffWithG711AndGrowsWithoutVideo) {
    const MVC_STREAM_ID id = open();
    Mvc_SetSendPayload(id, 8);
    takeCalls();
    Mvc_RedEnable(id, true, 121);
    EXPECT_THAT(takeCalls(), ElementsAre("SetFECStatus(0,0,-1)"));
    EXPECT_EQ(valueInRow(Mvc_GetStatistics(id), row::FecRed), "off");

    Mvc_SetSendPayload(id, 103);
    takeCalls();
    Mvc_RedEnable(id, true, -1);
    stream(id).protection.NotifyVideoStatus(false);
    EXPECT_THAT(takeCalls(),
                ElementsAre("SetFECStatus(0,1,121)", "SetRecPayloadType(0,red/121)", "SetFECStatus(0,2,121)"));
}

TEST_F(Codecs, TheAdaptiveRangeFollowsModeAndCodec) {
    const MVC_STREAM_ID id = open();
    Mvc_ArsEnable(id, true);
    EXPECT_EQ(Mvc_ArsSetParmX(id, 2), ZOS_OK);
    EXPECT_EQ(Mvc_ArsSetParmX(id, 6), ZOS_FAILED);
    Mvc_SetSendPayload(id, 116);
    EXPECT_THAT(takeCalls(), IsSupersetOf({"SetAudioArs(0,1,1)", "SetAudioArsParams(0,12000,30000)"}));
    EXPECT_EQ(valueInRow(Mvc_GetStatistics(id), row::ArsLow), "12.0");
    Mvc_SetSendPayload(id, 103);
    EXPECT_THAT(takeCalls(), Contains("SetAudioArsParams(0,8000,20000)"));
    Mvc_ArsSetParm(id, 9000, 70000);
    Mvc_SetSendPayload(id, 0);
    EXPECT_THAT(takeCalls(), IsSupersetOf({"SetAudioArs(0,1,0)", "SetAudioArsParams(0,9000,70000)"}));
}

TEST_F(Codecs, RedAsSendPayloadSendsItsFirstKnownOptionAndIlbcGetsTheRateOfItsFrames) {
    engine->codecNames.push_back("ILBC");
    rtc::mvc::StreamChannel channel{*engine, 1, 0};
    rtc::mvc::StreamProtection protection(channel);
    rtc::mvc::AdaptiveRate rate;
    rtc::mvc::StreamProcessing processing(channel, voice().microphone);
    rtc::mvc::StreamCodecs codecs(channel, {{{102, "iLBC", 8000, 16, 1, 50, 15200}, "ILBC"}, {{121, "red"}, "red"}},
                                  false, {protection, rate, processing});

    EXPECT_EQ(codecs.SetSendPayload(121), ZOS_FAILED);
    codecs.RedSetParm({97, 102});
    EXPECT_EQ(codecs.SetSendPayload(121), ZOS_OK);
    EXPECT_THAT(takeCalls(), IsSupersetOf({"SetRecPayloadType(0,red/121)", "SetSendCodec(0,ILBC/102,240,13300)"}));
}

} // namespace
