#include "rtc/mvd/MvdStreams.h"

#include "rtc/mme/common/Addresses.h"
#include "rtc/mvd/Module.h"
#include "rtc/mvd/MvdProvisioning.h"

using namespace rtc::mvd;
using rtc::isPort;

namespace {

/// The settings are applied through the flat functions, before any other thread can use the stream.
int provisioned(int opened, const MVD_STREAM_ID& id) {
    if (opened == ZOS_OK)
        Mme_ApplyVideoStrmCfg(id);
    return opened;
}

int openWithCallback(const auto& send, bool defer, MVD_STREAM_ID& id, const char* function = __builtin_FUNCTION()) {
    return enter(function)
        .require(send != nullptr, "null callback.")
        .run([&](MvdwEngine& engine) { return provisioned(engine.Open(SendCallback(send), defer, id), id); })
        .result();
}

} // namespace

int Mvd_Open(std::string_view localIp, uint32_t port, MVD_STREAM_ID& id) {
    const MvdwEngine::LocalAddress address{localIp, static_cast<uint16_t>(port)};
    return enter()
        .require(isPort(port), "invalid port.")
        .run([&](MvdwEngine& engine) { return provisioned(engine.Open(address, false, id), id); })
        .result();
}

int Mvd_OpenE(MVD_SEND_E send, bool defer, MVD_STREAM_ID& id) {
    return openWithCallback(send, defer, id);
}

int Mvd_OpenEL(MVD_SEND_EL send, bool defer, MVD_STREAM_ID& id) {
    return openWithCallback(send, defer, id);
}

int Mvd_OpenEN(MVD_SEND_EN send, bool defer, MVD_STREAM_ID& id) {
    return openWithCallback(send, defer, id);
}

int Mvd_Close(MVD_STREAM_ID id) {
    return enter().run([&](MvdwEngine& engine) { return engine.Close(id); }).log("stream [%u].", id);
}

int Mvd_ResumeAllStrm() {
    return enter().run([](MvdwEngine& engine) { return engine.ResumeAllStrm(); }).log("%s", "");
}

int Mvd_SetUniqueName(MVD_STREAM_ID id, std::string_view name) {
    return callStream(id, [&](MvdStream& stream) { return stream.SetUniqueName(name); })
        .log("stream [%u] name %s.", id, std::string(name).c_str());
}

int Mvd_SetAudioSync(MVD_STREAM_ID id, uint32_t voiceStream) {
    return callStream(id, [&](MvdStream& stream) { return stream.SetAudioSync(voiceStream); })
        .log("stream [%u] Audio stream %u.", id, voiceStream);
}

int Mvd_SetRmtAddr(MVD_STREAM_ID id, std::string_view ip, uint32_t port) {
    return enter()
        .require(isPort(port), "invalid port.")
        .run(onStream(id, [&](MvdStream& stream) { return stream.network().SetRmtAddr(ip, port, 0); }))
        .log("stream [%u] address[%s:%d].", id, std::string(ip).c_str(), port);
}

int Mvd_SetRmtAddrX(MVD_STREAM_ID id, std::string_view ip, uint32_t rtpPort, uint32_t rtcpPort) {
    return enter()
        .require(isPort(rtpPort) && isPort(rtcpPort), "invalid port.")
        .run(onStream(id, [&](MvdStream& stream) { return stream.network().SetRmtAddr(ip, rtpPort, rtcpPort); }))
        .log("stream [%u] address[%s:%d:%d].", id, std::string(ip).c_str(), rtpPort, rtcpPort);
}

int Mvd_ProcStart(MVD_STREAM_ID id) {
    return callStream(id, &MvdStream::ProcStart).log("stream [%u].", id);
}

int Mvd_ProcStop(MVD_STREAM_ID id) {
    return callStream(id, &MvdStream::ProcStop).log("stream [%u].", id);
}

int Mvd_TptSetSend(MVD_STREAM_ID id, bool on) {
    return callStream(id, [&](MvdStream& stream) { return stream.TptSetSend(on); })
        .log("stream [%u] %s tpt send.", id, rtc::startOrStop(on));
}

int Mvd_TptSetRecv(MVD_STREAM_ID id, bool on) {
    return callStream(id, [&](MvdStream& stream) { return stream.TptSetRecv(on); })
        .log("stream [%u] %s tpt receive.", id, rtc::startOrStop(on));
}

int Mvd_TptRecvData(MVD_STREAM_ID id, rtc::ByteSpan packet) {
    return enter()
        .require(!packet.empty(), "invalid length.")
        .run(onStream(id, [&](MvdStream& stream) { return stream.network().TptRecvData(packet); }))
        .result();
}
