#include "rtc/mvc/engine/MvcwEngine.h"

#include "rtc/mme/MmeCommands.h"
#include "rtc/mme/common/TraceSetup.h"

namespace rtc::mvc {

MvcwEngine::MvcwEngine(std::unique_ptr<qivmme::VoiceEngine> voice, const ModuleTask& task, ChannelDirectory& directory)
    : _voice(std::move(voice)), _directory(directory),
      _observer(task, std::bind_front(&MvcwEngine::onEngineEvent, this)), microphone(*_voice),
      devices(_voice->hardware()), levels(_voice->volumeControl()), sounds(*_voice, task, _observer),
      recorder(*_voice, microphone), streams({*_voice, task, _observer, directory, microphone, recorder,
                                              std::bind_front(&MvcwEngine::onSampleDue, this)}) {
    startEngineTrace();
    if (_voice->base().Init() != 0)
        mvcLog.error("MvcwEngine init voe base.");
    _voice->hardware().RegisterObserver(_observer);
    _voice->base().RegisterVoiceEngineObserver(_observer);
    _directory.setEngine(_voice.get());
}

MvcwEngine::~MvcwEngine() {
    _directory.setEngine(nullptr);
    streams.closeAll();
    _voice->file().StopRecordingMicrophone();
    recorder.endRecordingOf(qivmme::AllChannels);
    _voice->base().Terminate();
    stopEngineTrace();
}

void MvcwEngine::onEngineEvent(int channel, MvcEvnt event) {
    switch (event.id) {
    case MVC_EVNT_SOUND_ENDED: {
        const auto soundType = sounds.soundTypeOn(channel);
        if (!soundType)
            return mvcLog.warn("no channel %u found", channel);
        event.value = *soundType;
        break;
    }
    case MVC_EVNT_INTERRUPTED:
        streams.SuspendAllStrm();
        break;
    case MVC_EVNT_RESUMED:
        streams.ResumeAllStrm();
        break;
    case MVC_EVNT_INPUT_ERROR:
    case MVC_EVNT_OUTPUT_ERROR:
        event.value = channel;
        break;
    default: {
        const MvcwStrm* stream = streams.findByChannel(channel);
        if (!stream)
            return;
        event.streamId = stream->id();
    }
    }
    listeners.notify(event);
}

void MvcwEngine::onSampleDue(MvcwStrm& stream) {
    const MVC_STREAM_ID id = stream.id();
    const std::vector<MvcEvnt> events = stream.statistics.StatsUpdate();
    devices.refresh();
    stream.StatFillCfg(devices);

    // A listener or a command may close the stream.
    for (const MvcEvnt& event : events)
        listeners.notify(event);
    if (commandFilesAreOn())
        Mme_CmdFileRun(id, "mvc");
}

} // namespace rtc::mvc
