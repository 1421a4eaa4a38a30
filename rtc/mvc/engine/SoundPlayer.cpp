#include "rtc/mvc/engine/SoundPlayer.h"

#include "rtc/mvc/MvcSounds.h"
#include "rtc/mvc/engine/Refusals.h"
#include "rtc/src/util/Files.h"

#include <algorithm>

namespace rtc::mvc {

using qivmme::SoundFileFormat;
using std::chrono::milliseconds;

namespace {

constexpr uint32_t LastKey = 15;
constexpr uint32_t LastKeySoundType = 11;
constexpr int ToneAttenuationDb = 10;
/// How long a stopped sound keeps its channel, which the next sound of its type takes over.
constexpr milliseconds ChannelLingers{1000};

bool loops(uint32_t cycle, const char* operation = __builtin_FUNCTION()) {
    if (cycle > 1)
        mvcLog.warn("%s only 1 time, request %d.", operation, cycle);
    return cycle == 0;
}

} // namespace

std::optional<SoundFileFormat> playFormatOf(uint32_t fileType, const char* operation) {
    switch (fileType) {
    case MVC_FILE_PCM:
        return SoundFileFormat::Pcm16kHz;
    case MVC_FILE_WAV:
    case MVC_FILE_WAV_PCM:
    case MVC_FILE_WAV_PCMU:
    case MVC_FILE_WAV_PCMA:
        return SoundFileFormat::Wav;
    case MVC_FILE_ILBC:
    case MVC_FILE_AMR:
    case MVC_FILE_OPUS:
        return SoundFileFormat::Compressed;
    default:
        mvcLog.error("%s unsupported type %d.", operation, fileType);
        return std::nullopt;
    }
}

int SoundPlayer::TonePlay(uint32_t key, uint32_t durationMs) {
    if (key > LastKey)
        return refuse("invalid tone type.");
    _engine.dtmf().StopPlayingDtmfTone();
    _toneTimer.stop();
    if (failed(_engine.dtmf().StartPlayingDtmfTone(int(key), ToneAttenuationDb), "start tone play."))
        return ZOS_FAILED;
    if (durationMs == 0)
        return ZOS_OK;
    const auto end = [this] { _engine.dtmf().StopPlayingDtmfTone(); };
    return checked(Zos_Result(_toneTimer.startOnce(_task, milliseconds(durationMs), end)), "start timer.");
}

int SoundPlayer::ToneStop() {
    if (_engine.dtmf().StopPlayingDtmfTone() != 0)
        refuse("stop tone.");
    _toneTimer.stop();
    return ZOS_OK;
}

int SoundPlayer::SndPlayStartX(const std::string& path, uint32_t fileType, uint32_t cycle, uint32_t startMs,
                               uint32_t stopMs) {
    if (_soundChannel >= 0) {
        stopFile(_soundChannel);
        _engine.base().StopPlayout(_soundChannel);
    } else if (_soundChannel = _engine.base().CreateChannel(); _soundChannel < 0) {
        return refuse("create sound channel.");
    }
    const auto format = playFormatOf(fileType);
    if (!format || failed(_engine.base().StartPlayout(_soundChannel), "start play out."))
        return ZOS_FAILED;
    const int code = _engine.file().StartPlayingFileLocally(_soundChannel, path, loops(cycle), *format, 1, int(startMs),
                                                            int(stopMs));
    if (failed(code, "start play file locally."))
        return ZOS_FAILED;
    _engine.file().RegisterObserver(_soundChannel, _observer);
    return ZOS_OK;
}

int SoundPlayer::SndPlayStop() {
    if (_soundChannel < 0)
        return ZOS_OK;
    stopFile(_soundChannel);
    if (_engine.base().StopPlayout(_soundChannel) != 0)
        mvcLog.warn("%s stop play out.", __func__);
    if (_engine.base().DeleteChannel(_soundChannel) != 0)
        mvcLog.warn("%s delete channel.", __func__);
    _soundChannel = -1;
    return ZOS_OK;
}

int SoundPlayer::SndPlayStartByType(const std::string& path, uint32_t fileType, uint32_t lengthMs, uint32_t cycle,
                                    uint32_t soundType) {
    const uint32_t type = soundType & ~UncheckedFile;
    if (type <= LastKeySoundType) {
        mvcLog.info("%s will not play dtmf tone.", __func__);
        return ZOS_OK;
    }
    if (!(soundType & UncheckedFile) && !Zos_FileIsExist(path)) {
        mvcLog.info("%s sound file<%s> not existed.", __func__, path.c_str());
        return ZOS_FAILED;
    }
    const auto format = playFormatOf(fileType);
    MvcwSndPlay* sound = format ? chooseRecord(type) : nullptr;
    if (!sound)
        return ZOS_FAILED;

    if (sound->channel < 0) {
        sound->channel = _engine.base().CreateChannel();
        mvcLog.info("%s created channel <%d>.", __func__, sound->channel);
        if (sound->channel < 0)
            return mvcLog.failure("%s create channel. Error code: %d.", __func__, _engine.base().LastError());
    }
    sound->type = type;

    int code = _engine.base().StartPlayout(sound->channel);
    if (code == 0) {
        code = _engine.file().StartPlayingFileLocally(sound->channel, path, lengthMs != 0 || loops(cycle), *format);
        mvcLog.info("%s channel <%d> play file returns %d.", __func__, sound->channel, code);
    } else {
        mvcLog.info("%s start play returns %d.", __func__, code);
    }
    if (code != 0) {
        close(*sound);
        return ZOS_FAILED;
    }
    _engine.file().RegisterObserver(sound->channel, _observer);
    if (lengthMs != 0)
        sound->timer.startOnce(_task, milliseconds(lengthMs), [this, sound] { stopAndCloseSoon(*sound); });
    return ZOS_OK;
}

/// The record that has this type, stopped; or else the first that is free or has finished. Closes the other finished
/// ones.
SoundPlayer::MvcwSndPlay* SoundPlayer::chooseRecord(uint32_t type) {
    constexpr const char* Operation = "SndPlayStartByType";
    MvcwSndPlay* chosen = nullptr;
    for (MvcwSndPlay& sound : _sounds) {
        const bool inUse = sound.channel >= 0;
        if (inUse && sound.type == type) {
            sound.timer.stop();
            if (failed(stopFile(sound.channel), "stop playing.", Operation))
                return nullptr;
            _engine.base().StopPlayout(sound.channel);
            chosen = &sound;
        } else if (inUse && (isPlaying(sound.channel) || sound.timer.isRunning())) {
            continue;
        } else if (!chosen) {
            chosen = &sound;
        } else if (inUse) {
            mvcLog.info("%s close type %d.", Operation, sound.type);
            close(sound);
        }
    }
    if (!chosen)
        refuse("too many sounds.", Operation);
    return chosen;
}

int SoundPlayer::SndPlayStopByType(uint32_t soundType) {
    for (MvcwSndPlay& sound : _sounds) {
        if (sound.channel < 0 || (soundType != MVC_SOUND_ALL && sound.type != (soundType & ~UncheckedFile)))
            continue;
        mvcLog.info("%s channel<%d> state is %d.", __func__, sound.channel, isPlaying(sound.channel));
        stopAndCloseSoon(sound);
    }
    return ZOS_OK;
}

void SoundPlayer::stopAndCloseSoon(MvcwSndPlay& sound) {
    if (const int code = stopFile(sound.channel))
        mvcLog.info("%s stop file returns %d.", "SndPlayStopByType", code);
    if (const int code = _engine.base().StopPlayout(sound.channel))
        mvcLog.info("%s stop playout returns %d.", "SndPlayStopByType", code);
    sound.timer.startOnce(_task, ChannelLingers, [this, &sound] {
        mvcLog.info("MvcwEngine::Entry deleted channel <%d>.", sound.channel);
        close(sound);
    });
}

void SoundPlayer::close(MvcwSndPlay& sound) {
    if (_engine.base().DeleteChannel(sound.channel) != 0)
        mvcLog.warn("%s delete channel.", "SndPlayStartByType");
    sound.timer.stop();
    sound.channel = -1;
}

int SoundPlayer::SndSendStartX(int channel, const std::string& path, uint32_t fileType, bool loop, bool mix) {
    const auto format = playFormatOf(fileType);
    if (!format || (channel != qivmme::AllChannels && failed(_engine.base().StartPlayout(channel), "start play out.")))
        return ZOS_FAILED;
    return checked(_engine.file().StartPlayingFileAsMicrophone(channel, path, loop, mix, *format),
                   "start play file locally.");
}

int SoundPlayer::SndSendStop(int channel) {
    return checked(_engine.file().StopPlayingFileAsMicrophone(channel), "stop play file as microphone.");
}

std::optional<uint32_t> SoundPlayer::soundTypeOn(int channel) const {
    if (channel == _soundChannel)
        return -1;
    const auto found = std::ranges::find(_sounds, channel, &MvcwSndPlay::channel);
    return found == _sounds.end() ? std::nullopt : std::optional(found->type);
}

bool SoundPlayer::isPlaying(int channel) {
    return _engine.file().IsPlayingFileLocally(channel) == 1;
}

int SoundPlayer::stopFile(int channel) {
    return isPlaying(channel) ? _engine.file().StopPlayingFileLocally(channel) : 0;
}

} // namespace rtc::mvc
