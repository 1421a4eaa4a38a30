#include "rtc/media/audio/engine/Engine.h"

#include "rtc/media/api/Trace.h"
#include "rtc/media/devices/audio/SoundDevices.h"
#include "rtc/src/toolbox/Stopwatch.h"

namespace qivmme::audio {
namespace {

constexpr size_t MaxChannels = 256;

} // namespace

int Engine::start() {
    return withMixer([this](Mixer&) {
        if (!_started && _clock == Clock::Own)
            _ticker = std::make_unique<Ticker>([this] { tick(); }, [this] { return isIdle(); },
                                               SoundDevices::shared().wakeUp);
        _started = true;
    });
}

void Engine::terminate() {
    std::unique_lock lock(_mutex);
    _started = false;
    std::unique_ptr<Ticker> ticker = std::move(_ticker);
    const auto links = std::exchange(_links, {});
    const auto mixer = std::exchange(_mixer, std::make_unique<Mixer>());
    lock.unlock();

    ticker.reset();
    for (const auto& [channel, link] : links)
        link->close();
    _observer.set(nullptr);
    _deviceObserver.set(nullptr);
}

void Engine::tick() {
    TappedFrames tapped;
    playOut(tapped);
    takeIn(tapped);
    deliverChannelOutputs();
    for (const TappedFrame& frame : tapped)
        frame.deliver();

    const bool interrupted = SoundDevices::shared().interrupted;
    if (std::exchange(_toldInterrupted, interrupted) != interrupted)
        _deviceObserver.call([&](VoEDeviceObserver& observer) { observer.onDevicesUsable(!interrupted); });
}

/// Recordings and files go on meanwhile, but nobody hears them late.
bool Engine::isIdle() {
    const SoundDevices& devices = SoundDevices::shared();
    const std::lock_guard lock(_mutex);
    return _links.empty() && !devices.microphone.device() && !devices.speaker.device();
}

void Engine::playOut(TappedFrames& tapped) {
    const std::shared_ptr<SoundDevice> speaker = SoundDevices::shared().speaker.device();
    if (speaker && speaker->takeStart())
        expectEchoToMove();
    for (int frames = speaker ? speaker->framesDue() : 1; frames > 0; --frames) {
        std::unique_lock lock(_mutex);
        const Frame frame = _mixer->render(speaker != nullptr, tapped);
        lock.unlock();
        if (speaker)
            speaker->play(frame);
    }
    _speakerDelayMs = speaker ? speaker->delayMs() : 0;
    if (speaker && speaker->takeFailure())
        report(VoiceEvent::PlayoutDeviceFailed);
}

void Engine::takeIn(TappedFrames& tapped) {
    SoundDevices& devices = SoundDevices::shared();
    const std::shared_ptr<SoundDevice> microphone = devices.microphone.device();
    if (microphone && microphone->takeStart())
        expectEchoToMove();
    const int64_t nowMs = rtc::monotonicMs();
    for (int frames = microphone ? microphone->framesDue() : 1; frames > 0; --frames) {
        const std::optional<Frame> frame = microphone ? std::optional(microphone->capture()) : std::nullopt;
        const std::lock_guard lock(_mutex);
        _mixer->processor().setDeviceWishes(devices.cancelsEcho, devices.controlsGain);
        _mixer->capture(frame, nowMs, tapped);
    }
    if (microphone && microphone->takeFailure())
        report(VoiceEvent::RecordingDeviceFailed);
}

void Engine::expectEchoToMove() {
    const std::lock_guard lock(_mutex);
    _mixer->processor().expectEchoToMove();
}

void Engine::deliverChannelOutputs() {
    std::vector<std::pair<std::shared_ptr<ChannelLink>, ChannelOutput>> outputs;
    const int64_t nowMs = rtc::monotonicMs();
    std::unique_lock lock(_mutex);
    for (auto& [id, channel] : _mixer->channels())
        outputs.emplace_back(_links.at(id), channel->poll(nowMs));
    lock.unlock();
    for (const auto& [link, output] : outputs)
        link->deliver(output);
}

void Engine::report(VoiceEvent deviceEvent) {
    _observer.call([&](VoiceEngineObserver& observer) { observer.onVoiceEvent(AllChannels, deviceEvent); });
}

int Engine::createChannel() {
    int id = -1;
    withMixer([&](Mixer& mixer) {
        if (!_started || _links.size() == MaxChannels)
            return _started ? VoiceError::InvalidState : VoiceError::NotInitialised;
        id = _nextChannel++;
        mixer.channels().emplace(id, std::make_unique<VoiceChannel>(id));
        const auto onDatagram = [this, id](rtc::ByteSpan packet, const PacketSource& from) {
            receive(id, packet, from);
        };
        _links.emplace(id, std::make_shared<ChannelLink>(id, _observer, onDatagram));
        return VoiceError::None;
    });
    if (id >= 0) {
        SoundDevices::shared().wakeUp.signal();
        Trace::add(TraceStateInfo, TraceModule::Voice, id, "channel created");
    }
    return id;
}

int Engine::deleteChannel(int channel) {
    std::unique_lock lock(_mutex);
    const auto link = _links.extract(channel);
    // It ends, with its recordings, when this returns.
    const auto deleted = _mixer->channels().extract(channel);
    lock.unlock();
    if (!link)
        return answer(VoiceError::InvalidChannel);
    link.mapped()->close();
    Trace::add(TraceStateInfo, TraceModule::Voice, channel, "channel deleted");
    return 0;
}

int Engine::receive(int channel, rtc::ByteSpan packet, const PacketSource& source) {
    const std::shared_ptr<ChannelLink> link = linkOf(channel);
    if (!link)
        return answer(VoiceError::InvalidChannel);
    std::optional<rtc::Bytes> clear = link->port().admit(packet, source);
    const int64_t nowMs = rtc::monotonicMs();
    return withChannel(channel, [&](VoiceChannel& found) {
        return unless(clear && found.receive(std::move(*clear), nowMs), VoiceError::BadPacket);
    });
}

std::shared_ptr<ChannelLink> Engine::linkOf(int channel) {
    const std::lock_guard lock(_mutex);
    const auto found = _links.find(channel);
    return found == _links.end() ? nullptr : found->second;
}

int Engine::answer(VoiceError error) {
    if (error == VoiceError::None)
        return 0;
    _lastError = error;
    Trace::add(TraceDebug, TraceModule::Voice, -1, "a call failed with %d", int(error));
    return -1;
}

} // namespace qivmme::audio
