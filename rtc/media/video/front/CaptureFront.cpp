#include "rtc/media/video/front/Fronts.h"

#include "rtc/media/devices/video/MdlVideo.h"

namespace qivmme {
namespace {

std::optional<MdlVideoCamera> findCamera(std::string_view uniqueId) {
    for (const MdlVideoCamera& camera : Mdl_VideoCameras())
        if (camera.id == uniqueId)
            return camera;
    return {};
}

class CaptureFront final : public ViECapture {
public:
    explicit CaptureFront(EngineState& state) : _state(state) {}

    int NumberOfCaptureDevices() override { return static_cast<int>(Mdl_VideoCameras().size()); }

    int GetCaptureDevice(int index, std::string& name, std::string& uniqueId) override {
        const auto cameras = Mdl_VideoCameras();
        if (static_cast<size_t>(index) >= cameras.size())
            return _state.result(ViEInvalidArgument);
        name = cameras[static_cast<size_t>(index)].name;
        uniqueId = cameras[static_cast<size_t>(index)].id;
        return 0;
    }

    int NumberOfCapabilities(std::string_view uniqueId) override {
        const auto camera = findCamera(uniqueId);
        return camera ? static_cast<int>(camera->formats.size()) : _state.result(ViEInvalidArgument);
    }

    int GetCaptureCapability(std::string_view uniqueId, int index, CaptureCapability& capability) override {
        const auto camera = findCamera(uniqueId);
        if (!camera || static_cast<size_t>(index) >= camera->formats.size())
            return _state.result(ViEInvalidArgument);
        const MdlVideoFormat& format = camera->formats[static_cast<size_t>(index)];
        capability = {format.width, format.height, format.frameRate};
        return 0;
    }

    int GetOrientation(std::string_view uniqueId, int& degrees) override {
        const auto camera = findCamera(uniqueId);
        degrees = camera ? camera->mountingAngle : 0;
        return _state.result(unless(camera.has_value(), ViEInvalidArgument));
    }

    int AllocateCaptureDevice(std::string_view uniqueId, int& captureId) override {
        return _state.call([&] {
            if (uniqueId.empty() || uniqueId.size() > MaxVideoNameLength)
                return ViEInvalidArgument;
            for (const auto& [id, capture] : _state.captures) {
                if (capture->name() == uniqueId) {
                    captureId = id;
                    return ViECaptureAlreadyAllocated;
                }
            }
            allocate(uniqueId, captureId);
            return ViENoError;
        });
    }

    int AllocateExternalCaptureDevice(int& captureId, std::shared_ptr<ViEExternalCapture>& sink) override {
        return _state.call([&] { sink = allocate({}, captureId); });
    }

    int ReleaseCaptureDevice(int id) override {
        return _state.onCapture(id, [&](Capture& capture) {
            if (_state.onEnding)
                _state.onEnding(id);
            capture.stop();
            _state.disconnectInput(id);
            _state.captures.erase(id);
        });
    }

    int StartCapture(int id, const CaptureCapability&) override {
        return _state.onCapture(id, [](Capture& capture) { return unless(capture.start(), ViECaptureAlreadyStarted); });
    }

    int StopCapture(int id) override {
        return _state.onCapture(id, [](Capture& capture) { capture.stop(); });
    }

    int ConnectCaptureDevice(int id, int channelId) override {
        return _state.onCapture(id, [&](Capture& capture) {
            const auto channel = _state.channel(channelId);
            if (!channel)
                return ViEInvalidChannel;
            if (channel->inputId())
                return ViECaptureAlreadyConnected;
            channel->connectInput(id, capture.pictures());
            return ViENoError;
        });
    }

    int DisconnectCaptureDevice(int channelId) override {
        return _state.onChannel(channelId, [&](Channel& channel) {
            if (_state.captures.contains(channel.inputId().value_or(0)))
                channel.disconnectInput();
        });
    }

    int RegisterObserver(int id, ViECaptureObserver& observer) override {
        return _state.onCapture(id, [&](Capture& capture) { capture.observer().set(&observer); });
    }

    int DeregisterObserver(int id) override {
        return _state.onCapture(id, [](Capture& capture) { capture.observer().set(nullptr); });
    }

    int SetClipping(int id, Clipping& clipping, bool announce) override {
        return _state.onCapture(id, [&](Capture& capture) { clipping = capture.setClipping(clipping, announce); });
    }

    int SetRotateCapturedFrames(int id, int degrees) override {
        if (degrees < 0 || degrees > 270 || degrees % 90 != 0)
            return _state.result(ViEInvalidArgument);
        return _state.onCapture(id, [&](Capture& capture) { capture.setRotation(degrees); });
    }

private:
    std::shared_ptr<Capture> allocate(std::string_view name, int& id) {
        id = _state.newId();
        return _state.captures[id] = std::make_shared<Capture>(id, std::string(name));
    }

    EngineState& _state;
};

} // namespace

std::unique_ptr<ViECapture> makeCaptureFront(EngineState& state) {
    return std::make_unique<CaptureFront>(state);
}

} // namespace qivmme
