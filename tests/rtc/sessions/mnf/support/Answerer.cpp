#include "tests/rtc/sessions/mnf/support/Answerer.h"

#include "rtc/mdm/Mdm.h"
#include "rtc/mme/Mme.h"
#include "rtc/mvc/Mvc.h"
#include "rtc/mvd/Mvd.h"
#include "rtc/sessions/msf/Msf.h"
#include "rtc/sessions/profiles/MediaProfile.h"
#include "rtc/sessions/profiles/Msp.h"

#include <stdexcept>

using rtc::mnf::ApplyKind, rtc::mnf::Medium;

namespace support {

NegotiationRuntime::NegotiationRuntime() {
    Mme_CfgSetProfDir(runtime.folder.path().string());
    Mme_CfgSetLogDir(runtime.folder.path().string());
    for (const auto start :
         {Mme_Start, Mdm_Start, Mvc_Start, Mvd_Start, Msp_DbInit, Mnp_DbInit, Msf_TaskStart, Mnf_CompStart}) {
        if (start() != ZOS_OK)
            throw std::runtime_error("a component did not start");
    }
}

NegotiationRuntime::~NegotiationRuntime() {
    Msf_TaskStop();
    Msp_DbDestroy();
    Mvd_Stop();
    Mvc_Stop();
    Mdm_Stop();
    Mme_Stop();
}

Answerer::Answerer(std::vector<std::string> audioCodecs, std::vector<std::string> videoCodecs)
    : session(Mnf_MseCreate({1, "ann", {false, "127.0.0.1"}, std::move(audioCodecs), std::move(videoCodecs)})) {}

Answerer::~Answerer() {
    Mvd_Close(video);
    Mvc_Close(voice);
}

std::string Answerer::answer(std::string_view text) {
    const auto offer = rtc::sdp::decode(text);
    if (!offer)
        return "malformed";
    const auto discard = [](uint32_t, rtc::ByteSpan, bool) { return 0; };
    if (offer->find("audio") && voice == MNF_STRM_NONE && Mvc_OpenE(discard, false, voice) == ZOS_OK) {
        Mnf_MseAddStrm(*session, Medium::Audio);
        Mnf_MseSetStrmId(*session, Medium::Audio, voice);
    }
    if (offer->find("video") && video == MNF_STRM_NONE && Mvd_OpenE(discard, false, video) == ZOS_OK) {
        Mnf_MseAddStrm(*session, Medium::Video);
        Mnf_MseSetStrmId(*session, Medium::Video, video);
    }
    if (Mnf_MseReadSdp(*offer, *session) != ZOS_OK || Mnf_MseNego(*session) != ZOS_OK)
        return "refused";
    const auto answer = Mnf_MseFillSdp(*session);
    if (!answer)
        return "no answer";
    if (Mnf_MseApply(*session, ApplyKind::Parameters) != ZOS_OK ||
        Mnf_MseApply(*session, ApplyKind::Direction) != ZOS_OK)
        return "not applied";
    if (Mnf_MseHasStrm(*session, Medium::Video))
        Mvd_ProcStart(video);
    return encode(*answer);
}

} // namespace support
