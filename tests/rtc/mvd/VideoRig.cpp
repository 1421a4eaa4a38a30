#include "tests/rtc/mvd/VideoRig.h"

#include "rtc/media/devices/video/MdlVideo.h"
#include "rtc/media/devices/video/VideoSources.h"
#include "rtc/media/devices/video/portrait/Portrait.h"
#include "rtc/mme/Mme.h"
#include "rtc/mvc/MvcModule.h"
#include "rtc/src/toolbox/Setting.h"

namespace rtc::mvd {

using qivmme::FrameStamp;
using qivmme::I420Frame;

Wire::Wire() : _thread(&Wire::run, this) {}

Wire::~Wire() {
    std::unique_lock lock(_mutex);
    _closing = true;
    _changed.notify_one();
    lock.unlock();
    _thread.join();
}

MVD_SEND_EL Wire::entrance() {
    return [this](MVD_STREAM_ID, ByteSpan bytes, bool isRtp, uint32_t layerInfo) {
        const std::lock_guard lock(_mutex);
        _sent.push_back({{bytes.begin(), bytes.end()}, isRtp, layerInfo});
        _waiting.push_back(_sent.back());
        _changed.notify_one();
        return ZOS_OK;
    };
}

void Wire::leadTo(MVD_STREAM_ID receiver, Filter passes) {
    const std::lock_guard lock(_mutex);
    _receiver = receiver;
    _passes = std::move(passes);
}

std::vector<Packet> Wire::takeSent() {
    const std::lock_guard lock(_mutex);
    return std::exchange(_sent, {});
}

void Wire::run() {
    std::unique_lock lock(_mutex);
    while (!_closing) {
        std::vector<Packet> packets = std::exchange(_waiting, {});
        std::erase_if(packets, [this](const Packet& packet) { return _passes && !_passes(packet); });
        const MVD_STREAM_ID receiver = _receiver;
        lock.unlock();
        for (const Packet& packet : packets)
            Mvd_TptRecvData(receiver, packet.bytes);
        lock.lock();
        _changed.wait(lock, [this] { return _closing || !_waiting.empty(); });
    }
}

Sitter::Sitter(std::string name, int width, int height)
    : _thread([=](std::stop_token stop) {
          const qivmme::Portrait portrait(name, width, height);
          for (int frame = 0; !stop.stop_requested(); ++frame) {
              qivmme::inputFrame(name, portrait.frameAt(frame / 30.0));
              std::this_thread::sleep_for(std::chrono::milliseconds(33));
          }
      }) {}

Viewer::Viewer(std::string_view renderId) {
    Mdl_VideoRenderStart(this, 0);
    Mdl_VideoRenderAdd(this, renderId, 0, 1);
}

Viewer::~Viewer() {
    Mdl_VideoRenderStop(this);
}

void Viewer::showFrame(const I420Frame& frame, qivmme::RenderMode) {
    const auto stamps = FrameStamp::findAll(frame);
    const std::lock_guard lock(_mutex);
    _last = frame;
    ++_pictures;
    for (const FrameStamp& stamp : stamps)
        _stamps.emplace(stamp.owner, stamp.timeMs);
}

I420Frame Viewer::last() const {
    const std::lock_guard lock(_mutex);
    return _last;
}

size_t Viewer::picturesOf(std::string_view name) const {
    const std::lock_guard lock(_mutex);
    return std::ranges::count_if(_stamps, [name](const auto& stamp) { return FrameStamp{stamp.first}.isOf(name); });
}

size_t Viewer::pictures() const {
    const std::lock_guard lock(_mutex);
    return _pictures;
}

void Viewer::forget() {
    const std::lock_guard lock(_mutex);
    _stamps.clear();
    _pictures = 0;
}

Video::Video() {
    setSetting("media.camera", "test:Cam");
    setSetting("media.microphone", "none");
    setSetting("media.speaker", "none");
    Mme_CfgSetProfDir(runtime.folder.path().string());
    Mme_CfgSetLogDir(runtime.folder.path().string());
    EXPECT_OK(Mme_Start());
    EXPECT_OK(Mvc_Start());
    EXPECT_OK(Mvd_Start());
    Mvd_EvntSetCallback([this](const MvdEvnt& event) { events.push_back(event); });
}

Video::~Video() {
    Mvd_Stop();
    Mvc_Stop();
    Mme_Stop();
}

void Video::chooseH264(MVD_STREAM_ID id) {
    EXPECT_OK(Mvd_SetCdc(id, {100, "H264", 300'000, 30, 320, 180, 66, 30}));
    EXPECT_OK(Mvd_ArsEnableResize(id, false));
    EXPECT_OK(Mvd_EnableAdaptiveAspect(id, false, 0));
    EXPECT_OK(Mvd_SetSendPayload(id, 100));
}

void Video::chooseSvc(MVD_STREAM_ID id, std::vector<MvdSvcLayer> layers, uint32_t svcMode) {
    for (const auto setter : {Mvd_TptEnableNack, Mvd_TptEnableRpsi, Mvd_ArsSetEnable, Mvd_ArsEnableResize,
                              Mvd_ArsEnableFrCtrl, Mvd_RtcpEnable, Mvd_TptEnableFir, Mvd_TptEnableTmmbr})
        EXPECT_OK(setter(id, false));
    EXPECT_OK(Mvd_TptEnableKeyReqNotify(id, true));

    MvdCdcCfg codec;
    EXPECT_OK(Mvd_GetCdc(id, "H264-SVC", codec));
    codec.iBitRate = 0;
    for (const MvdSvcLayer& layer : layers)
        codec.iBitRate += layer.bitRate;
    codec.iFrameRate = static_cast<uint32_t>(layers.back().frameRate);
    codec.iXRes = static_cast<int32_t>(layers.back().width);
    codec.iYRes = static_cast<int32_t>(layers.back().height);
    codec.svcMode = svcMode;
    codec.temporalLayers = 4;
    codec.spatialLayers = static_cast<uint8_t>(layers.size());
    std::ranges::copy(layers, codec.layers.begin());
    EXPECT_OK(Mvd_SetCdc(id, codec));
    EXPECT_OK(Mvd_EnableAdaptiveAspect(id, false, 0));
    EXPECT_OK(Mvd_SetSendPayload(id, codec.iPayload));
    EXPECT_OK(Mvd_TptSetMtu(id, 1200));
    EXPECT_OK(Mvd_RtpSetExt(id, 2, 13));
}

void Video::openPair(bool defer) {
    EXPECT_OK(Mvd_OpenEL(forward.entrance(), defer, sender));
    EXPECT_OK(Mvd_OpenEL(backward.entrance(), defer, receiver));
    forward.leadTo(receiver);
    backward.leadTo(sender);
    EXPECT_OK(Mvd_CaptureAttach(sender, "Ann"));
    EXPECT_OK(Mvd_SetUniqueName(receiver, "screen"));
}

void Video::startPair() {
    EXPECT_OK(Mvd_ProcStart(receiver));
    EXPECT_OK(Mvd_ProcStart(sender));
}

bool Video::sees(std::string_view name, size_t pictures) {
    screen.forget();
    return runtime.runUntil([&] { return screen.picturesOf(name) >= pictures; });
}

std::optional<MvdEvnt> Video::awaitEvent(MVD_EVNT_ID id, MVD_STREAM_ID stream,
                                         const std::function<bool(const MvdEvnt&)>& matches) {
    const auto find = [&] {
        return std::ranges::find_if(events, [&](const MvdEvnt& event) {
            return event.id == id && event.streamId == stream && (!matches || matches(event));
        });
    };
    if (!runtime.runUntil([&] { return find() != events.end(); }))
        return std::nullopt;
    const MvdEvnt event = *find();
    events.erase(events.begin(), find() + 1);
    return event;
}

int sendNowhere(MVD_STREAM_ID, ByteSpan, bool) {
    return ZOS_OK;
}

} // namespace rtc::mvd
