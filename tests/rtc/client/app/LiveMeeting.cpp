#include "tests/rtc/client/app/LiveMeeting.h"

#include "rtc/media/devices/audio/MdlAudio.h"
#include "rtc/media/devices/video/FrameStamp.h"
#include "rtc/src/client/Vyx.h"
#include "rtc/src/toolbox/Setting.h"
#include "tests/support/Eventually.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace support {

using namespace std::chrono_literals;

PictureCounter::PictureCounter(const std::string& renderId) {
    Mdl_VideoRenderStart(this, 0);
    Mdl_VideoRenderAdd(this, renderId, 0, 0);
}

void PictureCounter::showFrame(const qivmme::I420Frame& frame, qivmme::RenderMode) {
    const std::vector<qivmme::FrameStamp> stamps = qivmme::FrameStamp::findAll(frame);
    const std::lock_guard lock(_mutex);
    if (!stamps.empty() && stamps[0].isOf("ann") && std::exchange(_lastStamp, stamps[0].timeMs) != stamps[0].timeMs)
        _widths.push_back(frame.width());
}

bool PictureCounter::sees(int count, int minWidth, int maxWidth) {
    std::unique_lock lock(_mutex);
    _widths.clear();
    lock.unlock();
    return eventually([&] {
        const std::lock_guard again(_mutex);
        return std::ranges::count_if(_widths, [&](int width) { return width >= minWidth && width <= maxWidth; }) >=
               count;
    });
}

void FilteredCamera::onFrame(const qivmme::I420Frame& frame) {
    qivmme::I420Frame changed = frame;
    _filter(changed);
    qivmme::inputFrame(Id, changed);
}

LiveMeeting::Guest::Guest(LiveMeeting& meeting, vyx::MediaStreams& streams, const std::string& id)
    : RoomOperations(streams) {
    ZOS_TASK_ID task = ZOS_TASK_NONE;
    Zos_ModTaskStart({.name = id}, task);
    services().task = task;
    services().callbacks.setEventCallback(meeting.eventCallback());
    configure(id, meeting.sender(id, true), meeting.sender(id, false));
}

LiveMeeting::Guest::~Guest() {
    disconnect();
    Zos_ModTaskStop(services().task);
}

LiveMeeting::LiveMeeting(uint32_t mode)
    : _sound({}, [this](SoundSpan block) {
          const std::lock_guard lock(_mutex);
          _played.insert(_played.end(), block.begin(), block.end());
      }) {
    _server.openRoom("r", {.mode = mode});
    rtc::setSetting("media.camera", "test:ann");
    EXPECT_EQ(Vyx_Initialize(folder.path(), eventCallback()), 0);
    EXPECT_EQ(Vyx_Config("bob", {}, sender("bob", true), sender("bob", false)), 0);
    EXPECT_EQ(Mdl_VideoCaptureStart(MdlVideoFrontCamera, 640, 360, 30), 0);
    Mdl_AudioInputStart(MdlAudioVoiceIo, 0, 0, false, false);
    Mdl_AudioOutputStart(MdlAudioVoiceIo, 0, 0);
    ann.emplace(*this, _annsStreams, "ann");
    _deliverer = std::jthread([this](const std::stop_token& stop) { deliver(stop); });
}

LiveMeeting::~LiveMeeting() {
    _deliverer = {};
    ann.reset();
    Vyx_Terminate();
    Mdl_VideoCaptureStop(MdlVideoFrontCamera);
    Mdl_AudioInputStop(MdlAudioVoiceIo);
    Mdl_AudioOutputStop(MdlAudioVoiceIo);
}

VyxEventCb LiveMeeting::eventCallback() {
    return [this](bool isReply, VyxEvent type, std::string_view json) {
        const std::lock_guard lock(_mutex);
        if (type == VyxEvent::Error)
            _errors.emplace_back(json);
        _replies += isReply;
    };
}

VyxSendCb LiveMeeting::sender(const std::string& member, bool isSignal) {
    return [=, this](std::string_view to, rtc::ByteSpan data) {
        const std::lock_guard lock(_mutex);
        if (isSignal) {
            _server.receiveText(member, std::string(to), rtc::asText(data));
        } else {
            _largestDatagram = std::max(_largestDatagram, data.size());
            _server.receiveDatagram(member, std::string(to), data);
        }
        return 0;
    };
}

void LiveMeeting::deliver(const std::stop_token& stop) {
    for (; !stop.stop_requested(); std::this_thread::sleep_for(5ms)) {
        std::unique_lock lock(_mutex);
        _server.process();
        const std::vector<peers::RoomDelivery> deliveries = _server.takeDeliveries();
        lock.unlock();
        for (const auto& [member, roomId, isSignal, data] : deliveries) {
            if (member == "ann")
                ann->RecvData(isSignal, roomId, data);
            else
                Vyx_RecvData(isSignal, roomId, data);
        }
    }
}

void LiveMeeting::request(const std::function<void()>& call) {
    const int before = _replies;
    call();
    EXPECT_TRUE(eventually([&] { return _replies > before; }));
}

void LiveMeeting::begin() {
    writeWav(folder / "speech.wav", speech);
    request([&] { ann->Join("r", "", "Ann", 7); });
    ann->SetVideoCapture("r", std::string(MdlVideoFrontCamera));
    ann->SetAudioSendFile("r", folder / "speech.wav");
    request([&] { ann->SetActors("r", false, {}, "VyxActorStates:12"); });
    request([&] { Vyx_Join("r", "", "Bob", 7); });
}

bool LiveMeeting::hearsAnn() {
    std::unique_lock lock(_mutex);
    _played.clear();
    lock.unlock();
    return eventually(
        [&] {
            lock.lock();
            const Sound played = _played;
            lock.unlock();
            return contains(played, speech);
        },
        [] { std::this_thread::sleep_for(300ms); });
}

void LiveMeeting::setFaults(const std::string& member, const peers::RoomFaults& faults) {
    const std::lock_guard lock(_mutex);
    _server.setFaults(member, faults);
}

size_t LiveMeeting::largestDatagram() {
    const std::lock_guard lock(_mutex);
    return _largestDatagram;
}

std::vector<std::string> LiveMeeting::errors() {
    const std::lock_guard lock(_mutex);
    return _errors;
}

} // namespace support
