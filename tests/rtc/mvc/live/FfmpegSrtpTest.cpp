#include "rtc/src/base64/Base64.h"
#include "tests/rtc/mvc/live/LiveVoice.h"
#include "tests/support/Program.h"

#include <future>

namespace {

/// A PCMU stream with sockets of its own, and ffmpeg at the other end. The parameter is the length of the RTP tag.
class FfmpegSrtp : public LiveVoice, public testing::WithParamInterface<int> {
protected:
    FfmpegSrtp() {
        clock.reset();
        EXPECT_EQ(Mvc_Open("127.0.0.1", ownPort, id), ZOS_OK);
        Mvc_RtcpEnableMux(id, false);
        Mvc_SetSendPayload(id, 0);
        const auto bytes = rtc::asBytes(key);
        const rtc::SrtpPolicy policy{.key = {bytes.begin(), bytes.end()}, .authTagLength = GetParam()};
        Mvcw_SrtpSetSend(id, policy);
        Mvcw_SrtpSetRecv(id, policy);
        Mvcw_SrtpEnableSend(id, true);
    }

    static void ffmpeg(const std::string& arguments) {
        support::outputOf("timeout 100 ffmpeg -nostdin -v fatal " + arguments);
    }

    const std::string key = "a master key here, and a salt.";
    const std::string suite = "AES_CM_128_HMAC_SHA1_" + std::to_string(GetParam() * 8);
    const uint16_t ownPort = support::freeUdpPortPair();
    MVC_STREAM_ID id = MVC_STREAM_NONE;
};

TEST_P(FfmpegSrtp, WeHearIt) {
    const std::string wav = runtime.folder / "far.wav";
    const support::Sound far = support::speech(3, 1);
    support::writeWav(wav, far);
    Mvc_SetRecv(id, true);
    Mvc_SetPlay(id, true);
    // Under that name ffmpeg gives RTCP its full tag also when RTP has the short one.
    const std::string itsSuite = GetParam() == 4 ? "SRTP_AES128_CM_HMAC_SHA1_32" : suite;
    auto sent = std::async(
        std::launch::async, ffmpeg,
        "-re -i " + wav + " -af aresample=8000,asetnsamples=160 -c:a pcm_mulaw -f rtp -srtp_out_suite " + itsSuite +
            " -srtp_out_params " + rtc::encodeBase64(key) + " srtp://127.0.0.1:" + std::to_string(ownPort));

    EXPECT_TRUE(hears(far));
    sent.get();
    EXPECT_FALSE(runtime.logged("Decrypt stream")) << "neither RTP nor its sender reports were refused";
}

TEST_P(FfmpegSrtp, ItHearsUs) {
    const uint16_t port = support::freeUdpPortPair();
    const std::string sdp = runtime.folder / "call.sdp";
    const std::string wav = runtime.folder / "heard.wav";
    support::writeFile(sdp, "v=0\nc=IN IP4 127.0.0.1\nm=audio " + std::to_string(port) + " RTP/SAVP 0\na=crypto:1 " +
                                suite + " inline:" + rtc::encodeBase64(key) + "\n");
    Mvc_SetRmtAddr(id, "127.0.0.1", port);
    Mvc_SetSend(id, true);

    ffmpeg("-protocol_whitelist file,udp,rtp -localaddr 127.0.0.1 -i " + sdp + " -t 3 -ar 16000 " + wav);
    EXPECT_TRUE(support::contains(support::readWav(wav), speech));
}

INSTANTIATE_TEST_SUITE_P(Tags, FfmpegSrtp, testing::Values(10, 4));

} // namespace
