#include "rtc/mvc/engine/Recorder.h"

#include "rtc/mvc/MvcSounds.h"
#include "rtc/mvc/engine/Codecs.h"
#include "rtc/mvc/engine/Refusals.h"

namespace rtc::mvc {

int Recorder::RecPlayStart(int channel, const std::string& path, uint32_t fileType) {
    const auto codec = codecFor(fileType);
    if (!codec)
        return ZOS_FAILED;
    // The engine would begin the file anew, and a room repeats this call every two seconds.
    if (const auto running = _playoutFiles.find(channel); running != _playoutFiles.end() && running->second == path)
        return _engine.file().IsRecordingPlayout(channel) == 1 ? ZOS_OK : ZOS_FAILED;
    if (failed(_engine.file().StartRecordingPlayout(channel, path, codec), "start recording playout."))
        return ZOS_FAILED;
    _playoutFiles[channel] = path;
    return ZOS_OK;
}

int Recorder::RecPlayStop(int channel) {
    _playoutFiles.erase(channel);
    return checked(_engine.file().StopRecordingPlayout(channel), "stop recording playout.");
}

void Recorder::endRecordingOf(int channel) {
    _playoutFiles.erase(channel);
    _engine.file().StopRecordingPlayout(channel);
}

int Recorder::RecCallStart(int channel, const std::string& path, uint32_t fileType) {
    const auto codec = codecFor(fileType);
    return codec ? checked(_engine.file().StartRecordingCall(channel, path, codec), "start recording call.")
                 : ZOS_FAILED;
}

int Recorder::RecCallStop(int channel) {
    return checked(_engine.file().StopRecordingCall(channel), "stop recording Call.");
}

int Recorder::RecMicStart(const std::string& path, uint32_t fileType) {
    const auto codec = codecFor(fileType);
    return codec ? checked(_engine.file().StartRecordingMicrophone(path, codec), "start recording microphone.")
                 : ZOS_FAILED;
}

int Recorder::RecMicStop() {
    return checked(_engine.file().StopRecordingMicrophone(), "stop recording microphone.");
}

int Recorder::RecSndStartX(Signal signal, Callback callback) {
    const bool echoCancelled = signal == Signal::EchoCancelled;
    if (echoCancelled && _microphone.DspGetAecMode() == MVC_AEC_OS)
        return refuse("AecMode can't is os");
    if (_sink)
        return refuse(echoCancelled ? "rec aec snd readly started." : "rec mic snd readly started.");

    Sink& sink = _sink.emplace(signal, std::move(callback));
    const int result = echoCancelled
                           ? checked(_engine.audioProcessing().StartAecRecording(sink), "recording aec failed")
                           : checked(_engine.file().StartRecordingMicrophone(sink), "recording mic failed");
    if (result != ZOS_OK)
        _sink.reset();
    return result;
}

int Recorder::RecSndStop() {
    if (!_sink)
        return refuse("rec is not started.");
    const int code = _sink->signal == Signal::EchoCancelled ? _engine.audioProcessing().StopAecRecording()
                                                            : _engine.file().StopRecordingMicrophone();
    _sink.reset();
    return Zos_Result(code == 0);
}

int Recorder::FileConvert(const std::string& from, uint32_t fromType, const std::string& to, uint32_t toType) {
    const auto isCompressed = [](uint32_t type) { return type == MVC_FILE_ILBC || type == MVC_FILE_AMR; };
    const auto compression = isCompressed(toType) ? GetCodecByType(_engine.codec(), toType, false) : std::nullopt;
    qivmme::VoEFile& file = _engine.file();
    int code = -1;
    if (isCompressed(fromType) && toType == MVC_FILE_WAV)
        code = file.ConvertCompressedToWAV(from, to);
    else if (isCompressed(fromType) && toType == MVC_FILE_PCM)
        code = file.ConvertCompressedToPCM(from, to);
    else if (fromType == MVC_FILE_WAV && compression)
        code = file.ConvertWAVToCompressed(from, to, *compression);
    else if (fromType == MVC_FILE_WAV && toType == MVC_FILE_PCM)
        code = file.ConvertWAVToPCM(from, to);
    else if (fromType == MVC_FILE_PCM && compression)
        code = file.ConvertPCMToCompressed(from, to, *compression);
    else if (fromType == MVC_FILE_PCM && toType == MVC_FILE_WAV)
        code = file.ConvertPCMToWAV(from, to);
    return Zos_Result(code == 0);
}

std::optional<qivmme::AudioCodec> Recorder::codecFor(uint32_t fileType, const char* operation) {
    auto codec = GetCodecByType(_engine.codec(), fileType, true);
    checked(Zos_Result(codec.has_value()), "get record codec", operation);
    return codec;
}

} // namespace rtc::mvc
