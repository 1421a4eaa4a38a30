#include "rtc/sessions/mnf/Mnf.h"

#include "rtc/sessions/msf/Msf.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/profiles/MediaProfile.h"
#include "rtc/src/zos/Slots.h"

using namespace rtc::mnf;
using rtc::mnfLog;

namespace {

constexpr uint32_t MnfSlot = 106;

struct MNF_ENV {
    MSF_COMP_ID component = 0;
    std::optional<PortPools> ports;
};

int makePortPools() {
    const rtc::MediaSettings* profile = Mnp_DbLocate();
    if (!profile)
        return ZOS_FAILED;
    Zos_SysEnvObtain<MNF_ENV>(MnfSlot)->ports = {std::make_shared<PortPool>(profile->voice.ports),
                                                 std::make_shared<PortPool>(profile->video.ports)};
    mnfLog.info("port init ok.");
    return ZOS_OK;
}

/// Logs that there is none, in the name of the calling function.
Stream* streamOf(const Session& session, Medium kind, const char* function = __builtin_FUNCTION()) {
    Stream* stream = session.stream(kind);
    if (!stream)
        mnfLog.error("%s no stream type %d.", rtc::shortName(function), static_cast<int>(kind));
    return stream;
}

int setUsed(Session& session, Medium kind, bool used, const char* function = __builtin_FUNCTION()) {
    Stream* stream = session.stream(kind);
    if (!stream)
        return mnfLog.failure("%s no pu type %d.", rtc::shortName(function), static_cast<int>(kind));
    stream->setUsed(used);
    mnfLog.info("%s mse <%p> <%s>.", rtc::shortName(function), static_cast<void*>(&session), stream->name());
    return ZOS_OK;
}

} // namespace

int Mnf_CompStart() {
    const auto environment = Zos_SysEnvObtain<MNF_ENV>(MnfSlot);
    const auto stop = [environment] { *environment = {}; };
    if (Msf_CompStart({.name = "MNF", .init = makePortPools, .stop = stop}, environment->component) != ZOS_OK)
        return mnfLog.failure("comp start.");
    mnfLog.info("start ok.");
    return ZOS_OK;
}

int Mnf_CompStop() {
    if (const auto environment = Zos_SysEnvLocate<MNF_ENV>(MnfSlot))
        Msf_CompStop(environment->component);
    return ZOS_OK;
}

std::unique_ptr<MNF_MSE> Mnf_MseCreate(MNF_MSE_PARM parameters) {
    const auto environment = Zos_SysEnvLocate<MNF_ENV>(MnfSlot);
    const rtc::MediaSettings* profile = Mnp_DbLocate();
    if (!environment || !environment->ports || !profile) {
        mnfLog.error("MseCreate not started.");
        return nullptr;
    }
    return std::make_unique<Session>(std::move(parameters), *profile, *environment->ports);
}

int Mnf_MseAddStrm(MNF_MSE& session, MNF_STRM_KIND kind) {
    mnfLog.info("MseAddStrm mse <%p> <%s>.", static_cast<void*>(&session), session.addStream(kind).name());
    return ZOS_OK;
}

int Mnf_MseOpenStrm(MNF_MSE& session, MNF_STRM_KIND kind) {
    return setUsed(session, kind, true);
}

int Mnf_MseCloseStrm(MNF_MSE& session, MNF_STRM_KIND kind) {
    return setUsed(session, kind, false);
}

bool Mnf_MseHasStrm(const MNF_MSE& session, MNF_STRM_KIND kind, bool accepted) {
    const Stream* stream = session.stream(kind);
    return stream && (accepted ? stream->isAccepted() : stream->isUsed());
}

int Mnf_MseSetStrmId(MNF_MSE& session, MNF_STRM_KIND kind, uint32_t streamId) {
    Stream* stream = streamOf(session, kind);
    if (!stream)
        return ZOS_FAILED;
    stream->bind(streamId);
    mnfLog.info("MseSetStrmId <%s> stream id <%u>.", stream->name(), streamId);
    return ZOS_OK;
}

uint32_t Mnf_MseGetStrmId(const MNF_MSE& session, MNF_STRM_KIND kind) {
    const Stream* stream = streamOf(session, kind);
    return stream ? stream->id() : NoStream;
}

std::optional<std::string> Mnf_MseGetCodec(const MNF_MSE& session, MNF_STRM_KIND kind) {
    const Stream* stream = streamOf(session, kind);
    const auto format = stream ? stream->firstFormat(session.phase()) : std::nullopt;
    return format ? std::optional<std::string>(nameOf(format->encoding)) : std::nullopt;
}

bool Mnf_MseSessPuOn(const MNF_MSE& session) {
    return session.phase() == Phase::Negotiated && session.usesReliableUdp();
}

int Mnf_MseReadSdp(const rtc::sdp::Description& offer, MNF_MSE& session) {
    return Zos_Result(session.read(offer));
}

int Mnf_MseNego(MNF_MSE& session) {
    return Zos_Result(session.negotiate());
}

int Mnf_MseReject(MNF_MSE& session) {
    session.reject();
    return ZOS_OK;
}

std::optional<rtc::sdp::Description> Mnf_MseFillSdp(MNF_MSE& session) {
    return session.takeAnswer();
}

int Mnf_MseApply(MNF_MSE& session, MNF_APPLY_KIND kind) {
    return Zos_Result(session.apply(kind));
}
