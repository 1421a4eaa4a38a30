#pragma once

#include "rtc/mme/common/EventListeners.h"
#include "rtc/mvc/engine/AudioDevices.h"
#include "rtc/mvc/engine/EngineObserver.h"
#include "rtc/mvc/engine/Levels.h"
#include "rtc/mvc/engine/SoundPlayer.h"
#include "rtc/mvc/engine/StreamTable.h"

namespace rtc::mvc {

/// The voice component from its start to its stop: the media engine, and the parts that carry out the operations on it.
/// It has no lock; everything happens under the module's.
class MvcwEngine {
    // These come first, since the parts are made from them and must go before them.
    const std::unique_ptr<qivmme::VoiceEngine> _voice;
    ChannelDirectory& _directory;
    EngineObserver _observer;

public:
    MvcwEngine(std::unique_ptr<qivmme::VoiceEngine> voice, const ModuleTask& task, ChannelDirectory& directory);
    /// Closes the streams and ends the recordings.
    ~MvcwEngine();

    qivmme::VoiceEngine& voice() const { return *_voice; }

    MicrophoneProcessing microphone;
    AudioDevices devices;
    Levels levels;
    SoundPlayer sounds;
    Recorder recorder;
    StreamTable streams;
    EventListeners<MvcEvnt> listeners;

private:
    void onEngineEvent(int channel, MvcEvnt event);
    void onSampleDue(MvcwStrm& stream);
};

} // namespace rtc::mvc
