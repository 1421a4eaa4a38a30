#include "rtc/mvc/MvcStreams.h"

#include "rtc/mme/common/Addresses.h"
#include "rtc/mvc/MvcProvisioning.h"
#include "rtc/mvc/MvcwModule.h"

using namespace rtc;
using namespace rtc::mvc;

namespace {

int openProvisioned(MvcwEngine& engine, StreamTransport transport, bool suspend, MVC_STREAM_ID& id) {
    if (engine.streams.Open(std::move(transport), suspend, id) != ZOS_OK)
        return ZOS_FAILED;
    return Mme_ApplyAudioStrmCfg(id);
}

template <class Send>
int openWithCallback(Send send, bool suspend, MVC_STREAM_ID& id, const char* function = __builtin_FUNCTION()) {
    const auto open = [&](MvcwEngine& engine) { return openProvisioned(engine, std::move(send), suspend, id); };
    const int result = enter(function).require(send != nullptr, "null callback.").run(open).result();
    if (result == ZOS_OK)
        mvcLog.debug("Open stream [%u] ok", id);
    return result;
}

template <class Operation>
int onSrtp(MVC_STREAM_ID id, Operation operation, const char* function = __builtin_FUNCTION()) {
    const auto run = [&](MvcwEngine& engine) {
        MvcwStrm* stream = engine.streams.find(id);
        return stream ? operation(stream->network.srtp()) : mvcLog.failure("%s invalid stream <%u>.", function, id);
    };
    return enter(function).run(run).result();
}

int succeed(MvcwEngine&) {
    return ZOS_OK;
}

} // namespace

int Mvc_Open(const std::string& localIp, uint32_t port, MVC_STREAM_ID& id) {
    const auto open = [&](MvcwEngine& engine) {
        if (openProvisioned(engine, LocalAddress{localIp, uint16_t(port)}, false, id) != ZOS_OK)
            return mvcLog.failure("Open address [%s:%d] fail", localIp.c_str(), port);
        mvcLog.debug("Open stream [%u] address [%s:%d] ok", id, localIp.c_str(), port);
        return ZOS_OK;
    };
    return enter().require(!localIp.empty(), "null IP.").require(isPort(port), "invalid port.").run(open).result();
}

int Mvc_OpenE(MVC_SEND_E send, bool suspend, MVC_STREAM_ID& id) {
    return openWithCallback(std::move(send), suspend, id);
}

int Mvc_OpenEL(MVC_SEND_EL send, bool suspend, MVC_STREAM_ID& id) {
    return openWithCallback(std::move(send), suspend, id);
}

int Mvc_OpenEN(MVC_SEND_EN send, bool suspend, MVC_STREAM_ID& id) {
    return openWithCallback(std::move(send), suspend, id);
}

int Mvc_Close(MVC_STREAM_ID id) {
    return enter().run([&](MvcwEngine& engine) { return engine.streams.Close(id); }).log("stream [%u].", id);
}

int Mvc_ResumeAllStrm() {
    const auto resume = [](MvcwEngine& engine) {
        engine.streams.ResumeAllStrm();
        return ZOS_OK;
    };
    return enter().run(resume).log("Resume all stream");
}

int Mvc_SetSend(MVC_STREAM_ID id, bool on) {
    return enter()
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.media.SetSend(on); }))
        .log("stream [%u] set %s.", id, startOrStop(on));
}

int Mvc_SetRecv(MVC_STREAM_ID id, bool on) {
    return enter()
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.media.SetRecv(on); }))
        .log("stream [%u] set %s.", id, startOrStop(on));
}

int Mvc_SetPlay(MVC_STREAM_ID id, bool on) {
    return enter()
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.media.SetPlay(on); }))
        .log("stream [%u] set %s.", id, startOrStop(on));
}

int Mvc_SetRec(MVC_STREAM_ID id, bool on) {
    const auto forOne = onStream(id, [&](MvcwStrm& stream) { return stream.media.SetRec(on); });
    return enter()
        .run([&](MvcwEngine& engine) { return id == MVC_STREAM_ALL ? engine.levels.SetRec(on) : forOne(engine); })
        .log("stream [%u] set %s.", id, startOrStop(on));
}

int Mvc_TptRecvData(MVC_STREAM_ID id, ByteSpan packet) {
    const auto receive = [&](MvcwStrm& stream) { return stream.network.TptRecvData(packet); };
    return enter()
        .require(!packet.empty(), "invalid length.")
        .run(onStream(id, receive, "MvcwEngine::TptSendData invalid id."))
        .result();
}

int Mvc_SetRmtAddr(MVC_STREAM_ID id, const std::string& ip, uint32_t port) {
    return enter()
        .require(!ip.empty(), "null IP.")
        .require(isPort(port), "invalid port.")
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.network.SetRmtAddr(ip, port, 0); }))
        .log("stream [%u] address[%s:%d].", id, ip.c_str(), port);
}

int Mvc_SetRmtAddrX(MVC_STREAM_ID id, const std::string& ip, uint32_t rtpPort, uint32_t rtcpPort) {
    return enter()
        .require(!ip.empty(), "null IP.")
        .require(isPort(rtpPort) && isPort(rtcpPort), "invalid port.")
        .run(onStream(
            id, [&](MvcwStrm& stream) { return stream.network.SetRmtAddr(ip, rtpPort, rtcpPort); }, "invalid id.",
            "SetRmtAddr"))
        .log("stream [%u] address[%s:%d:%d].", id, ip.c_str(), rtpPort, rtcpPort);
}

int Mvc_RtcpEnable(MVC_STREAM_ID id, bool enable) {
    return enter().run(succeed).log("stream [%u] set rtcp %s.", id, enableOrDisable(enable));
}

int Mvc_RtcpEnableMux(MVC_STREAM_ID id, bool enable) {
    return enter()
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.network.RtcpEnableMux(enable); }))
        .log("port mux %s", enableOrDisable(enable));
}

int Mvc_RtpSetBreakTimeLen(uint32_t seconds) {
    return enter().run(succeed).log("length %ds", seconds);
}

int Mvc_IndicateAudioLevel(MVC_STREAM_ID id, bool enable, bool inRtp, uint8_t extensionId) {
    const StreamNetwork::AudioLevel level{enable, inRtp, extensionId};
    return enter()
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.network.IndicateAudioLevel(level); }))
        .log("IndicateAudioLevel ");
}

int Mvc_TptSetLimit(MVC_STREAM_ID id, uint32_t delayMs, uint32_t jitterMs, uint32_t lossPercent, uint32_t bandwidthBps,
                    uint32_t outOfOrderPercent, uint32_t bufferLength, uint32_t unused) {
    const qivmme::LinkLimits limits{delayMs, jitterMs, lossPercent, bandwidthBps, outOfOrderPercent, bufferLength};
    return enter()
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.network.TptSetLimit(limits); }))
        .log("stream [%u] set %u %u %u %u %u %u %u.", id, delayMs, jitterMs, lossPercent, bandwidthBps,
             outOfOrderPercent, bufferLength, unused);
}

int Mvc_EncrypInit(MVC_STREAM_ID id, uint32_t layer, CryptHooks hooks) {
    return enter()
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.network.EncrypInit(layer, std::move(hooks)); }))
        .log("stream [%u] layer %d", id, layer);
}

int Mvc_EncryptEnable(MVC_STREAM_ID id, uint32_t layer, bool enable) {
    return enter()
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.network.EncryptEnable(layer, enable); }))
        .log("stream [%u] %s layer %d encryption.", id, enableOrDisable(enable), layer);
}

int Mvcw_SrtpSetSend(MVC_STREAM_ID id, const SrtpPolicy& policy) {
    return onSrtp(id, [&](SrtpContext& srtp) { return srtp.setSend(policy); });
}

int Mvcw_SrtpSetRecv(MVC_STREAM_ID id, const SrtpPolicy& policy) {
    return onSrtp(id, [&](SrtpContext& srtp) { return srtp.setRecv(policy); });
}

int Mvcw_SrtpEnableSend(MVC_STREAM_ID id, bool enable) {
    return onSrtp(id, [&](SrtpContext& srtp) { return srtp.enableSend(enable); });
}

int Mvcw_SrtpEnableRecv(MVC_STREAM_ID id, bool enable) {
    return onSrtp(id, [&](SrtpContext& srtp) { return srtp.enableRecv(enable); });
}
