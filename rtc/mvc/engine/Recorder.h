#pragma once

#include "rtc/mvc/engine/MicrophoneProcessing.h"

#include <map>

namespace rtc::mvc {

/// Records sound into files or to a callback, and converts sound files. The types are those of MVC_FILE_TYPE, and an
/// operation that takes a channel takes qivmme::AllChannels too.
class Recorder {
public:
    enum class Signal { Microphone = 2, EchoCancelled = 3 };
    /// Gets 16-bit samples at 16 kHz on the engine's thread, for as long as it gives ZOS_OK.
    using Callback = std::function<int(ByteSpan samples)>;

    Recorder(qivmme::VoiceEngine& engine, const MicrophoneProcessing& microphone)
        : _engine(engine), _microphone(microphone) {}

    /// A recording into the same file goes on. One that can't be written any more fails until it is stopped, since
    /// beginning the file anew would lose what it holds.
    int RecPlayStart(int channel, const std::string& path, uint32_t fileType);
    int RecPlayStop(int channel);
    /// For a channel that is about to be deleted.
    void endRecordingOf(int channel);

    int RecCallStart(int channel, const std::string& path, uint32_t fileType);
    int RecCallStop(int channel);
    int RecMicStart(const std::string& path, uint32_t fileType);
    int RecMicStop();

    /// One at a time.
    int RecSndStartX(Signal signal, Callback callback);
    int RecSndStop();

    /// Between raw PCM, WAV, and iLBC or AMR.
    int FileConvert(const std::string& from, uint32_t fromType, const std::string& to, uint32_t toType);

private:
    struct Sink : qivmme::RecordingSink {
        Sink(Signal recorded, Callback receiver) : signal(recorded), callback(std::move(receiver)) {}
        bool write(ByteSpan samples) override { return callback(samples) == ZOS_OK; }

        const Signal signal;
        const Callback callback;
    };

    std::optional<qivmme::AudioCodec> codecFor(uint32_t fileType, const char* operation = __builtin_FUNCTION());

    qivmme::VoiceEngine& _engine;
    const MicrophoneProcessing& _microphone;
    /// By channel.
    std::map<int, std::string> _playoutFiles;
    std::optional<Sink> _sink;
};

} // namespace rtc::mvc
