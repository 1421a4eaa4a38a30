#include "rtc/mvc/engine/AcousticTest.h"

#include "rtc/mme/MmeConfig.h"
#include "rtc/mvc/engine/MvcwEngine.h"
#include "rtc/src/util/Files.h"

#include <cstdlib>
#include <thread>

namespace rtc::mvc {
namespace {

using namespace std::chrono_literals;

constexpr const char* Operation = "RunDAT";
constexpr const char* Loopback = "127.0.0.1";
constexpr uint16_t Port = 37000;

bool clips(std::string_view recording) {
    constexpr size_t BlockBytes = 640;
    constexpr int LoudestClean = 23999;
    constexpr int ClippedSamplesThatCount = 20;
    recording.remove_suffix(recording.size() % BlockBytes);
    int clipped = 0;
    for (size_t at = 0; at < recording.size(); at += 2) {
        const auto sample = int16_t(uint8_t(recording[at]) | uint8_t(recording[at + 1]) << 8);
        clipped += std::abs(sample) > LoudestClean;
    }
    return clipped >= ClippedSamplesThatCount;
}

class AcousticTest {
public:
    AcousticTest(MvcwEngine& engine, MvcwStrm& stream, const Wait& wait)
        : _voice(engine.voice()), _microphone(engine.microphone), _stream(stream), _wait(wait) {}

    int run(const std::string& testFile, AcousticResult& result) {
        if (!startCall(testFile))
            return ZOS_FAILED;
        _voice.hardware().SetLoudspeakerStatus(true);
        const int code = _voice.volumeControl().MaxSpeakerVolume(_maxVolume);
        if (failed(code == 0 && _maxVolume == 0 ? -1 : code, "Max Speaker volume", Operation))
            return ZOS_FAILED;
        const auto volume = findLoudestCleanVolume();
        if (!volume)
            return ZOS_FAILED;
        setVolume(*volume);
        result = {*volume * 100 / _maxVolume, measureEchoDelay()};
        return ZOS_OK;
    }

private:
    static bool passes(int code, const char* step) { return !failed(code, step, Operation); }

    bool startCall(const std::string& testFile) {
        if (!passes(_stream.network.SetRmtAddr(Loopback, Port, Port + 1), "MVC_SetRmtAddr"))
            return false;
        _microphone.DspSetAecEnable(false);
        _microphone.DspSetAnrEnable(false);
        _microphone.DspSetAgcEnable(false);
        _stream.processing.DspSetRxAgcEnable(false);

        MvcCdcCfg codec;
        return passes(_stream.codecs.GetCdc("PCMU", codec), "MVC_GetCdc") &&
               passes(_stream.codecs.SetCdc(codec), "MVC_SetCdc") &&
               passes(_stream.codecs.SetSendPayload(codec.payloadType), "MVC_SetSendPayload") &&
               passes(_stream.media.SetSend(true), "MVC_SetSend") &&
               passes(_stream.media.SetRecv(true), "MVC_SetRecv") && passes(_stream.media.SetRec(true), "MVC_SetRec") &&
               passes(_stream.media.SetPlay(true), "MVC_SetPlay") &&
               passes(_voice.file().StartPlayingFileAsMicrophone(_stream.channel().number, testFile, true, false,
                                                                 qivmme::SoundFileFormat::Pcm16kHz),
                      "start play file as microphone.");
    }

    /// A binary search, to a tenth of the range.
    std::optional<unsigned> findLoudestCleanVolume() {
        unsigned low = 1;
        unsigned high = _maxVolume;
        unsigned volume = (_maxVolume - 1) / 2 + 1;
        do {
            const auto recording = recordAt(volume);
            if (!recording)
                return std::nullopt;
            if (clips(*recording)) {
                high = volume - 1;
                volume = (low + volume) / 2;
            } else {
                low = volume;
                volume = (volume + high + 1) / 2;
            }
        } while (volume > low + _maxVolume / 10);
        return volume;
    }

    std::optional<std::string> recordAt(unsigned volume) {
        setVolume(volume);
        const std::string path = Mme_CfgGetLogDir() + "/mme_record" + std::to_string(volume) + ".pcm";
        if (!passes(_voice.file().StartRecordingMicrophone(path, std::nullopt), "start recording microphone."))
            return std::nullopt;
        _wait(5s);
        _voice.file().StopRecordingMicrophone();
        auto recording = Zos_FileLoad(path);
        if (!recording)
            refuse("failed to open record file.", Operation);
        return recording;
    }

    void setVolume(unsigned volume) {
        _voice.volumeControl().SetSpeakerVolume((255 * volume + _maxVolume / 2) / _maxVolume);
    }

    int measureEchoDelay() {
        constexpr int Attempts = 6;
        _microphone.DspSetAecMode(MVC_AEC_ADAPTIVE_SDE);
        _microphone.DspSetAecEnable(true);
        _microphone.DspSetAecDelay(0);
        for (int attempt = 0; attempt < Attempts; ++attempt) {
            _wait(3s);
            if (int median = 0, spread = 0; _voice.audioProcessing().GetEcDelayMetrics(median, spread) == 0)
                return median;
        }
        return -1;
    }

    qivmme::VoiceEngine& _voice;
    MicrophoneProcessing& _microphone;
    MvcwStrm& _stream;
    const Wait& _wait;
    unsigned _maxVolume = 0;
};

} // namespace

void sleepFor(std::chrono::milliseconds time) {
    std::this_thread::sleep_for(time);
}

int RunDAT(MvcwEngine& engine, const std::string& testFile, AcousticResult& result, const Wait& wait) {
    Zos_DirMake(Mme_CfgGetLogDir());
    MVC_STREAM_ID id = MVC_STREAM_NONE;
    if (failed(engine.streams.Open(LocalAddress{Loopback, Port}, false, id), "MVC_OPEN"))
        return ZOS_FAILED;
    MvcwStrm& stream = *engine.streams.find(id);
    const int outcome = AcousticTest(engine, stream, wait).run(testFile, result);
    engine.voice().file().StopPlayingFileAsMicrophone(stream.channel().number);
    engine.streams.Close(id);
    return outcome;
}

} // namespace rtc::mvc
