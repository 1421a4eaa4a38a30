#include "rtc/mvd/MvdCapture.h"

#include "rtc/media/files/OpenFilm.h"
#include "rtc/mvd/Module.h"

using namespace rtc::mvd;

int Mvd_CaptureAttach(MVD_STREAM_ID id, std::string_view captureId) {
    const auto attach = [&](MvdStream& stream) { return stream.sources().CaptureAttach(captureId); };
    return callStream(id, attach, Lookup::InvalidStream)
        .log("stream [%u] attach %s", id, std::string(captureId).c_str());
}

int Mvd_CaptureDetach(MVD_STREAM_ID id) {
    return callStream(id, &MvdStream::CaptureDetach, Lookup::InvalidStream).log("stream [%u] detach capture", id);
}

int Mvd_RelayAttach(MVD_STREAM_ID to, MVD_STREAM_ID from, uint32_t type) {
    return enter()
        .run([&](MvdwEngine& engine) { return engine.RelayAttach(to, from, type); })
        .log("stream relay to [%u] from [%u] with type %d", to, from, type);
}

int Mvd_RelayDetach(MVD_STREAM_ID to, MVD_STREAM_ID from) {
    const auto detach = [&](MvdStream& stream) { return stream.sources().RelayDetach(from); };
    return callStream(to, detach, Lookup::InvalidStream).log("stream detach to [%u] from [%u]", to, from);
}

int Mvd_FilePlayAsCamera(std::string_view path, uint32_t voiceStream, bool circular) {
    const std::string file(path);
    // Received packets wait for the module's lock, so the slow part comes before it.
    auto film = qivmme::OpenFilm::open(file);
    const auto play = [&](MvdwEngine& engine) {
        return engine.files().FilePlayAsCamera(file, std::move(film), voiceStream, circular);
    };
    return enter().run(play).log("play %s as camera with audio stream [%u] %s", file.c_str(), voiceStream,
                                 circular ? "circularly" : "once");
}

int Mvd_FilePlayStop(std::string_view path) {
    return enter()
        .run([&](MvdwEngine& engine) { return engine.files().FilePlayStop(path); })
        .log("play %s stop.", std::string(path).c_str());
}

int Mvd_FileRecSendStart(MVD_STREAM_ID id, std::string_view path, uint32_t type, uint32_t width, uint32_t height,
                         uint32_t audioSource) {
    // Loading it takes half a second, for which received packets would wait under the module's lock.
    qivmme::FilmPlugin::get();
    const StreamFiles::Recording recording{std::string(path), type, width, height, audioSource};
    return enter()
        .require(width != 0 && height != 0, "height or width is zero")
        .require(!path.empty(), "null file name.")
        .run(onStream(id, [&](MvdStream& stream) { return stream.files().FileRecSendStart(recording); }))
        .log("stream [%u] %s, size %dx%d, type %d audio source %d.", id, recording.path.c_str(), width, height, type,
             audioSource);
}

int Mvd_FileRecSendStop(MVD_STREAM_ID id) {
    return callStream(id, [](MvdStream& stream) { return stream.files().FileRecSendStop(); }).log("stream [%u].", id);
}

int Mvd_DevGetCaptureCount(uint32_t& count) {
    return enter()
        .run([&](MvdwEngine& engine) { return engine.cameras().DevGetCaptureCount(count); })
        .logValue("get the count of MVD capture device <%d>.", count);
}

int Mvd_DevEnumCapture(uint32_t index, MvdCaptureDevice& device) {
    device = {};
    return enter()
        .run([&](MvdwEngine& engine) { return engine.cameras().DevEnumCapture(index, device); })
        .logValue("capture %d name %s id %s", index, device.name.c_str(), device.id.c_str());
}

int Mvd_DevGetCapture(MvdCaptureDevice& device) {
    device = {};
    return enter()
        .run([&](MvdwEngine& engine) { return engine.cameras().DevGetCapture(device); })
        .logValue("get capture name %s id %s.", device.name.c_str(), device.id.c_str());
}

int Mvd_DevSetCapture(std::string_view name) {
    const auto ignore = [](MvdwEngine&) {
        warnObsolete("DevSetCapture");
        return ZOS_OK;
    };
    return enter().run(ignore).log("set %s as capture.", std::string(name).c_str());
}
