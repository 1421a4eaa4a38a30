#include "rtc/mvd/MvdTransport.h"

#include "rtc/mvd/Module.h"

using namespace rtc::mvd;

namespace {

constexpr uint32_t MaxElementId = 14;

int onSrtp(MVD_STREAM_ID id, const std::function<int(rtc::SrtpContext&)>& operation,
           const char* function = __builtin_FUNCTION()) {
    const auto find = [&](MvdwEngine& engine) {
        const auto stream = engine.streams().byId(id);
        return stream ? operation(stream->network().srtp())
                      : rtc::mvdLog.failure("%s invalid stream <%u>.", function, id);
    };
    return enter(function).run(find).result();
}

} // namespace

int Mvd_RtcpEnable(MVD_STREAM_ID id, bool enable) {
    return switchStream(id, enable, "rtcp.", [&](MvdStream& stream) { return stream.feedback().RtcpEnable(enable); });
}

int Mvd_RtcpEnableMux(MVD_STREAM_ID id, bool enable) {
    return switchStream(id, enable, "rtcp mux.",
                        [&](MvdStream& stream) { return stream.network().RtcpEnableMux(enable); });
}

int Mvd_RtcpAppSend(MVD_STREAM_ID id, uint32_t subtype, uint32_t name, rtc::ByteSpan data) {
    return callStream(id, [&](MvdStream& stream) { return stream.feedback().RtcpAppSend(subtype, name, data); })
        .log("stream [%u] type %d %d.", id, subtype, name);
}

int Mvd_RtpSetExt(MVD_STREAM_ID id, uint32_t type, uint32_t elementId) {
    return enter()
        .require(elementId <= MaxElementId, ("invalid id " + std::to_string(elementId)).c_str())
        .run(onStream(id, [&](MvdStream& stream) { return stream.feedback().RtpSetExt(type, elementId); }))
        .log("stream [%u] ext type %d %d.", id, type, elementId);
}

int Mvd_RicSetRtpExt(MVD_STREAM_ID id, uint32_t requestType) {
    return callStream(id, [&](MvdStream& stream) { return stream.RicSetRtpExt(requestType); })
        .log("stream [%u] uRqtType: %d", id, requestType);
}

int Mvd_RicSetEnable(MVD_STREAM_ID id, bool enable) {
    return callStream(id, [&](MvdStream& stream) { return stream.imageControl().RicSetEnable(enable); })
        .log("stream [%u] enable: %d", id, enable);
}

int Mvd_TptSetMtu(MVD_STREAM_ID id, uint32_t bytes) {
    return callStream(id, [&](MvdStream& stream) { return stream.network().TptSetMtu(bytes); })
        .log("stream [%u] set MTU bytes <%u>.", id, bytes);
}

int Mvd_TptSetLimit(MVD_STREAM_ID id, uint32_t delayMs, uint32_t jitterMs, uint32_t lossPercent, uint32_t bandwidthBps,
                    uint32_t outOfOrderPercent, uint32_t bufferLength, uint32_t last) {
    const qivmme::LinkLimits limits{delayMs, jitterMs, lossPercent, bandwidthBps, outOfOrderPercent, bufferLength};
    return callStream(id, [&](MvdStream& stream) { return stream.network().TptSetLimit(limits); })
        .log("stream [%u] set %u %u %u %u %u %u %u.", id, delayMs, jitterMs, lossPercent, bandwidthBps,
             outOfOrderPercent, bufferLength, last);
}

int Mvd_SetExternalRtt(MVD_STREAM_ID id, uint32_t rttMs) {
    const auto set = [&](MvdStream& stream) { return stream.feedback().SetExternalRtt(rttMs); };
    return enter(__func__, "not init").run(onStream(id, set, Lookup::ZeroIsFirst)).result();
}

int Mvd_TptSetKeyInterval(MVD_STREAM_ID id, uint32_t milliseconds) {
    return callStream(
               id, [&](MvdStream& stream) { return stream.feedback().TptSetKeyInterval(milliseconds); },
               Lookup::InvalidStreamId)
        .log("stream [%u] set key interval <%d>.", id, milliseconds);
}

int Mvd_TptSetKeyRepeat(MVD_STREAM_ID id, uint32_t count) {
    return callStream(
               id, [&](MvdStream& stream) { return stream.feedback().TptSetKeyRepeat(count); }, Lookup::InvalidStreamId)
        .log("stream [%u] set key frame repeat count <%d>.", id, count);
}

int Mvd_TptEnableKeyReqNotify(MVD_STREAM_ID id, bool enable) {
    return switchStream(
        id, enable, "external key request notification.",
        [&](MvdStream& stream) { return stream.feedback().TptEnableKeyReqNotify(enable); }, Lookup::InvalidStreamId);
}

int Mvd_TptSendKeyFrame(MVD_STREAM_ID id) {
    return callStream(
               id, [&](MvdStream& stream) { return stream.feedback().SendKeyFrame(); }, Lookup::ZeroIsFirst)
        .log("stream [%u].", id);
}

int Mvd_TptEnableFir(MVD_STREAM_ID id, bool enable) {
    return switchStream(
        id, enable, "FIR.", [&](MvdStream& stream) { return stream.feedback().TptEnableFir(enable); },
        Lookup::InvalidStreamId);
}

int Mvd_TptEnableTmmbr(MVD_STREAM_ID id, bool enable) {
    return switchStream(id, enable, "TMMBR.",
                        [&](MvdStream& stream) { return stream.feedback().TptEnableTmmbr(enable); });
}

int Mvd_TptEnableNack(MVD_STREAM_ID id, bool enable) {
    return switchStream(
        id, enable, "NCAK.", [&](MvdStream& stream) { return stream.feedback().TptEnableNack(enable); },
        Lookup::InvalidStreamId);
}

int Mvd_TptSetNackParam(MVD_STREAM_ID id, int32_t lowRttMs, int32_t highRttMs) {
    return callStream(
               id, [&](MvdStream& stream) { return stream.feedback().TptSetNackParam(lowRttMs, highRttMs); },
               Lookup::InvalidStreamId)
        .log("stream [%u] NACK param: low %d, high %d.", id, lowRttMs, highRttMs);
}

int Mvd_TptEnableRtx(MVD_STREAM_ID id, bool enable, uint32_t payloadType) {
    return callStream(id, [&](MvdStream& stream) { return stream.feedback().TptEnableRtx(enable, payloadType); })
        .log("stream [%u] %s RTX, pt %d.", id, rtc::enableOrDisable(enable), payloadType);
}

int Mvd_TptEnableRpsi(MVD_STREAM_ID id, bool enable) {
    return switchStream(id, enable, "rpsi.",
                        [&](MvdStream& stream) { return stream.feedback().TptEnableRpsi(enable); });
}

int Mvd_TptEnableSmallNalu(MVD_STREAM_ID id, bool enable) {
    return switchStream(id, enable, "small nalu.",
                        [&](MvdStream& stream) { return stream.feedback().TptEnableSmallNalu(enable); });
}

int Mvd_RedSetEnable(MVD_STREAM_ID id, bool enable) {
    return switchStream(id, enable, "red.", [&](MvdStream& stream) { return stream.codecs().RedSetEnable(enable); });
}

int Mvd_RedSetPayload(MVD_STREAM_ID id, uint32_t redPayloadType, uint32_t fecPayloadType) {
    return callStream(id,
                      [&](MvdStream& stream) { return stream.codecs().RedSetPayload(redPayloadType, fecPayloadType); })
        .log("stream [%u] set RedPt=%d, FecPt=%d.", id, redPayloadType, fecPayloadType);
}

int Mvd_RedSetParm(MVD_STREAM_ID id, const MvdRedParm& parm) {
    return callStream(id, [&](MvdStream& stream) { return stream.feedback().RedSetParm(parm); })
        .log("stream [%u].", id);
}

int Mvd_SetFECFixedProtection(MVD_STREAM_ID id, bool enable, uint32_t factor) {
    return callStream(id,
                      [&](MvdStream& stream) {
                          return stream.feedback().SetFECFixedProtection(enable, std::min(factor, 255u));
                      })
        .log("stream [%u] bEnable=%u, ucFactor=%u .", id, enable, factor);
}

int Mvd_RUdpSetEnable(MVD_STREAM_ID id, bool enable) {
    return callStream(id, [&](MvdStream& stream) { return stream.feedback().RUdpSetEnable(enable); })
        .log("stream [%u] bEnable:%d.", id, enable);
}

int Mvd_RUdpSetRate(MVD_STREAM_ID id, uint32_t kbps) {
    return callStream(id, [&](MvdStream& stream) { return stream.encoder().RUdpSetRate(kbps); })
        .log("stream [%u] target bitrate:%d.", id, kbps);
}

int Mvd_EncrypInit(MVD_STREAM_ID id, uint32_t layer, rtc::CryptHooks hooks) {
    return callStream(id, [&](MvdStream& stream) { return stream.network().EncrypInit(layer, std::move(hooks)); })
        .log("stream [%u] layer %d", id, layer);
}

int Mvd_EncryptEnable(MVD_STREAM_ID id, uint32_t layer, bool enable) {
    return callStream(id, [&](MvdStream& stream) { return stream.network().EncryptEnable(layer, enable); })
        .log("stream [%u] %s layer %d encryption.", id, rtc::enableOrDisable(enable), layer);
}

int Mvdw_SrtpSetSend(MVD_STREAM_ID id, const rtc::SrtpPolicy& policy) {
    return onSrtp(id, [&](rtc::SrtpContext& srtp) { return srtp.setSend(policy); });
}

int Mvdw_SrtpSetRecv(MVD_STREAM_ID id, const rtc::SrtpPolicy& policy) {
    return onSrtp(id, [&](rtc::SrtpContext& srtp) { return srtp.setRecv(policy); });
}

int Mvdw_SrtpEnableSend(MVD_STREAM_ID id, bool enable) {
    return onSrtp(id, [&](rtc::SrtpContext& srtp) { return srtp.enableSend(enable); });
}

int Mvdw_SrtpEnableRecv(MVD_STREAM_ID id, bool enable) {
    return onSrtp(id, [&](rtc::SrtpContext& srtp) { return srtp.enableRecv(enable); });
}
