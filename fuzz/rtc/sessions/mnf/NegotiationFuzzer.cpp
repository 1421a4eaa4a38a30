// The input is a series of offers, apart by NUL bytes, which are negotiated and applied to real streams. A byte from
// 0x80 up stands for a piece of SDP, so that the fuzzer needs no corpus to get past the syntax.
#include "rtc/sessions/sdp/Words.h"
#include "tests/rtc/sessions/mnf/support/Answerer.h"

#include <cstdlib>

namespace {

constexpr std::string_view Pieces[] = {"\nm=audio 1 RTP/AVP 0 96 97 98 ",
                                       "\nm=video 1 RTP/AVP 96 97 34 123 124 ",
                                       "\na=rtpmap:96 ",
                                       "\na=rtpmap:97 ",
                                       "\na=rtpmap:124 red/8000",
                                       "\na=rtpmap:123 ulpfec/8000",
                                       "H264/90000",
                                       "H264-SVC/90000",
                                       "AMR/8000",
                                       "opus/48000",
                                       "rtx/90000",
                                       "telephone-event/8000",
                                       "\na=fmtp:96 ",
                                       "\na=fmtp:97 ",
                                       "\na=fmtp:124 ",
                                       "apt=96",
                                       "mode-set=",
                                       "profile-level-id=",
                                       "max-br=",
                                       "CUSTOM=",
                                       "\na=imageattr:96 recv ",
                                       "[x=640,y=480]",
                                       "[br=[1-9]]",
                                       "[fr=[1-9]]",
                                       "\na=framesize:96 ",
                                       "\na=ptime:",
                                       "\nb=TIAS:",
                                       "\nc=IN IP4 ",
                                       "\na=extmap:3 urn:3gpp:video-orientation",
                                       "\na=rtcp-fb:* nack"};

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static support::NegotiationRuntime components;
    support::Answerer answerer;
    int version = 0;
    for (const std::string_view piece : rtc::split(rtc::asText({data, size}), '\0')) {
        std::string text = "v=0\no=- 1 " + std::to_string(++version) + " IN IP4 127.0.0.1\nt=0 0";
        for (const unsigned char byte : piece)
            text +=
                byte < 0x80 ? std::string(1, static_cast<char>(byte)) : std::string(Pieces[byte % std::size(Pieces)]);

        const auto offer = rtc::sdp::decode(text);
        const std::string reply = answerer.answer(text);
        if (const auto answer = rtc::sdp::decode(reply);
            reply.starts_with("v=") && answer.value().media.size() != offer->media.size())
            std::abort();
    }
    components.runtime.loop().runDue();
    return 0;
}
