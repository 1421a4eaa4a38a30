#pragma once

#include "rtc/media/api/VoiceEngine.h"
#include "rtc/mme/common/ModuleTimer.h"

#include <array>

namespace rtc::mvc {

/// The engine's format for playing a file of that MVC_FILE_TYPE. None, with an error line, when it can't be played.
std::optional<qivmme::SoundFileFormat> playFormatOf(uint32_t fileType, const char* operation = __builtin_FUNCTION());

/// Plays key tones and sound files on the loudspeaker, and sound files into streams.
class SoundPlayer {
public:
    /// In a sound type: don't check that the file exists.
    static constexpr uint32_t UncheckedFile = 1u << 31;

    SoundPlayer(qivmme::VoiceEngine& engine, ModuleTask task, qivmme::VoEFileObserver& observer)
        : _engine(engine), _task(std::move(task)), _observer(observer) {}

    /// A key from 0 to 15; a duration of 0 lasts until it is stopped.
    int TonePlay(uint32_t key, uint32_t durationMs);
    int ToneStop();

    /// One file at a time; a `cycle` of 0 loops.
    int SndPlayStartX(const std::string& path, uint32_t fileType, uint32_t cycle, uint32_t startMs, uint32_t stopMs);
    int SndPlayStop();

    /// One file for each sound type, up to 32 at a time. With a length the file loops for that long. The sound types up
    /// to 11 stand for keys and play nothing.
    int SndPlayStartByType(const std::string& path, uint32_t fileType, uint32_t lengthMs, uint32_t cycle,
                           uint32_t soundType);
    /// Takes MVC_SOUND_ALL too.
    int SndPlayStopByType(uint32_t soundType);

    /// These two take qivmme::AllChannels too.
    int SndSendStartX(int channel, const std::string& path, uint32_t fileType, bool loop, bool mix);
    int SndSendStop(int channel);

    /// The sound type that plays on a channel: -1 for the file of SndPlayStartX, none for a channel that isn't ours.
    std::optional<uint32_t> soundTypeOn(int channel) const;

private:
    /// A sound that was started by its type; free while it has no channel.
    struct MvcwSndPlay {
        int channel = -1;
        uint32_t type = 0;
        ModuleTimer timer;
    };

    bool isPlaying(int channel);
    int stopFile(int channel);
    MvcwSndPlay* chooseRecord(uint32_t type);
    void stopAndCloseSoon(MvcwSndPlay& sound);
    void close(MvcwSndPlay& sound);

    qivmme::VoiceEngine& _engine;
    const ModuleTask _task;
    qivmme::VoEFileObserver& _observer;
    ModuleTimer _toneTimer;
    int _soundChannel = -1;
    std::array<MvcwSndPlay, 32> _sounds;
};

} // namespace rtc::mvc
