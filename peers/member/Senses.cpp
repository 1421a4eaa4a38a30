#include "peers/member/Senses.h"

#include "rtc/media/api/VoiceEngine.h"
#include "rtc/media/devices/audio/MdlAudio.h"
#include "rtc/media/devices/video/FrameStamp.h"
#include "rtc/media/devices/video/MdlVideo.h"
#include "rtc/media/sound/WavFile.h"
#include "rtc/mtc/MtcInit.h"
#include "rtc/mvc/MvcForVideo.h"
#include "rtc/src/toolbox/Setting.h"

#include <cmath>
#include <iostream>
#include <numbers>

using namespace qivmme;
using rtc::Json;

namespace peers {
namespace {

constexpr size_t LongestMemory = 30 * audio::SampleRate;
constexpr size_t MostPicturesKept = 4000;
/// More than a member opens in any measurement.
constexpr MVC_STREAM_ID HighestVoiceStream = 512;

double steadyMs() {
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

double durationMs(size_t samples) {
    return double(samples) / audio::SamplesPerMs;
}

void noteStart(std::optional<double>& startMs, size_t samplesSoFar) {
    const double byThisBlock = steadyMs() - durationMs(samplesSoFar);
    startMs = std::min(startMs.value_or(byThisBlock), byThisBlock);
}

/// The client API doesn't tell how much sound is made up, so this asks the engine.
JitterStatistics sumOfJitterBuffers() {
    JitterStatistics sum;
    for (MVC_STREAM_ID stream = 1; stream <= HighestVoiceStream; ++stream) {
        VoiceEngine* engine = nullptr;
        int channel = -1;
        Mvcw_GetVoeChannel(stream, engine, channel);
        if (JitterStatistics one; channel >= 0 && engine->netEqStats().GetJitterStatistics(channel, one) == 0) {
            sum.packetsPlayed += one.packetsPlayed;
            sum.concealedMs += one.concealedMs;
        }
    }
    return sum;
}

} // namespace

class Senses::Eye final : public VideoRenderView {
public:
    Eye(const std::string& renderId, std::string name) : _renderId(renderId), _name(std::move(name)) {
        Mdl_VideoRenderStart(this, 0);
        Mdl_VideoRenderAdd(this, renderId, 0, int(RenderMode::Fit));
    }
    ~Eye() override { Mdl_VideoRenderStop(this); }

    const std::string& renderId() const { return _renderId; }

    Json report() {
        const std::lock_guard lock(_mutex);
        const Seen seen = std::exchange(_seen, {});
        return Json::object({{"frames", seen.frames},
                             {"recognised", seen.recognised},
                             {"width", seen.width},
                             {"height", seen.height},
                             {"ageMs", seen.ageMs},
                             {"shown", Json::array(seen.shown)}});
    }

private:
    struct Seen {
        int frames = 0;
        int recognised = 0;
        int width = 0;
        int height = 0;
        int ageMs = 0;
        Json::Array shown{};
    };

    void showFrame(const I420Frame& frame, RenderMode) override {
        const double shownMs = steadyMs();
        const std::vector<FrameStamp> stamps = FrameStamp::findAll(frame);
        const std::lock_guard lock(_mutex);
        ++_seen.frames;
        _seen.width = frame.width();
        _seen.height = frame.height();
        if (!stamps.empty() && stamps.front().isOf(_name)) {
            ++_seen.recognised;
            _seen.ageMs = stamps.front().ageMs() - int(std::lround(steadyMs() - shownMs));
            if (_seen.shown.size() < MostPicturesKept)
                _seen.shown.push_back(Json::array({shownMs, _seen.ageMs}));
        }
    }

    const std::string _renderId;
    const std::string _name;
    std::mutex _mutex;
    Seen _seen;
};

Senses::Senses(const std::string& name, audio::Samples voice) : _voice(std::move(voice)) {
    if (rtc::setting("member.sound") != "system")
        _testSound.emplace(std::bind_front(&Senses::speak, this), std::bind_front(&Senses::listen, this));
    rtc::setSetting("media.camera", "test:" + name);
    Mdl_AudioInputStart(MdlAudioVoiceIo, 0, 0, Mtc_MdmGetOsAec(), Mtc_MdmGetOsAgc());
    Mdl_AudioOutputStart(MdlAudioVoiceIo, 0, 0);
}

Senses::~Senses() {
    Mdl_VideoCaptureStop(MdlVideoFrontCamera);
    Mdl_AudioInputStop(MdlAudioVoiceIo);
    Mdl_AudioOutputStop(MdlAudioVoiceIo);
}

audio::Samples Senses::readVoice(const std::string& wavPath) {
    audio::Samples voice;
    const auto reader = audio::readWav(audio::openInput(wavPath));
    while (reader && reader->read(voice)) {
    }
    return voice;
}

audio::Samples Senses::hum() {
    constexpr double Pitch = 220;
    constexpr double Amplitude = 8000;
    audio::Samples second(audio::SampleRate);
    for (size_t index = 0; index < second.size(); ++index) {
        const double turn = 2 * std::numbers::pi * double(index) / audio::SampleRate;
        second[index] = int16_t(Amplitude * std::max(0.0, std::sin(2 * turn)) * std::sin(Pitch * turn));
    }
    return second;
}

void Senses::say(audio::Samples words) {
    const std::lock_guard lock(_soundMutex);
    _voice = std::move(words);
    _repeatsVoice = false;
    _voicePosition = 0;
    _microphoneStartMs.reset();
}

void Senses::startCamera() {
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t frameRate = 0;
    Mtc_MdmGetCaptureParms(width, height, frameRate);
    Mdl_VideoCaptureStart(MdlVideoFrontCamera, rtc::numberSetting("member.width", int(width)),
                          rtc::numberSetting("member.height", int(height)), int(frameRate));
}

void Senses::lookAt(const std::string& renderId, const std::string& name) {
    if (!_eyes.contains(name) || _eyes[name]->renderId() != renderId)
        _eyes[name] = std::make_unique<Eye>(renderId, name);
}

Json Senses::report(const std::string& wavPath) {
    Json sees = Json::object();
    for (const auto& [name, eye] : _eyes)
        sees.set(name, eye->report());

    std::unique_lock lock(_soundMutex);
    const audio::Samples heard(_heard.begin(), _heard.end());
    _heard.clear();
    const double startMs = std::exchange(_speakerStartMs, {}).value_or(0) + durationMs(_heardCount - heard.size());
    const double voiceStartMs = std::exchange(_microphoneStartMs, {}).value_or(0);
    lock.unlock();
    if (const auto file = wavPath.empty() ? nullptr : audio::writeWav(audio::openOutput(wavPath)))
        file->write(heard);
    const JitterStatistics jitter = sumOfJitterBuffers();
    const Json hears = Json::object({{"seconds", double(heard.size()) / audio::SampleRate},
                                     {"levelDb", -audio::levelOf(heard)},
                                     {"startMs", startMs},
                                     {"packets", jitter.packetsPlayed},
                                     {"concealedMs", jitter.concealedMs}});
    return Json::object({{"sees", sees}, {"hears", hears}, {"voiceStartMs", voiceStartMs}});
}

void Senses::speak(std::span<int16_t> block) {
    const std::lock_guard lock(_soundMutex);
    for (int16_t& sample : block) {
        if (_repeatsVoice || _voicePosition < _voice.size())
            sample = _voice[_voicePosition % _voice.size()];
        ++_voicePosition;
    }
    // A microphone hands a block over when it has ended, and a speaker takes one before it begins.
    noteStart(_microphoneStartMs, _voicePosition);
}

void Senses::listen(audio::SampleSpan block) {
    const std::lock_guard lock(_soundMutex);
    noteStart(_speakerStartMs, _heardCount);
    _heardCount += block.size();
    _heard.insert(_heard.end(), block.begin(), block.end());
    while (_heard.size() > LongestMemory)
        _heard.pop_front();
}

} // namespace peers
