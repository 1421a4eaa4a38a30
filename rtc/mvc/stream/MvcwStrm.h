#pragma once

#include "rtc/mme/common/ModuleTimer.h"
#include "rtc/mvc/engine/AudioDevices.h"
#include "rtc/mvc/engine/ChannelDirectory.h"
#include "rtc/mvc/engine/Recorder.h"
#include "rtc/mvc/stream/StreamCodecs.h"
#include "rtc/mvc/stream/StreamStatistics.h"
#include "rtc/mvc/stream/TrafficTotals.h"

namespace rtc::mvc {

class MvcwStrm;

/// What every stream needs of the engine around it.
struct StreamServices {
    qivmme::VoiceEngine& engine;
    ModuleTask task;
    qivmme::VoERTCPObserver& rtcpObserver;
    ChannelDirectory& directory;
    MicrophoneProcessing& microphone;
    Recorder& recorder;
    /// Every two seconds while the stream has a channel. It may close the stream.
    std::function<void(MvcwStrm&)> onSampleDue;
};

/// A voice stream. It starts out suspended, that is without an engine channel, and may get and lose one any number of
/// times; its parts keep their settings meanwhile.
class MvcwStrm {
    // This comes first, since the parts are made from it.
    StreamChannel _channel;

public:
    /// `closedTraffic` is where it adds up what its channels have carried.
    MvcwStrm(MVC_STREAM_ID id, StreamTransport transport, CodecTable codecTable, const StreamServices& services,
             TrafficTotals& closedTraffic);
    ~MvcwStrm();

    MVC_STREAM_ID id() const { return _channel.streamId; }
    const StreamChannel& channel() const { return _channel; }

    /// Makes the channel. After a failure the stream keeps what was made of it.
    int StrmOpen();
    /// Deletes the channel, if there is one: the stream is suspended, and its callbacks don't run any more.
    void StrmClose();
    /// Makes a channel and gives it the settings, up to the first one that fails.
    int ResumeStrm();

    /// Writes the state of devices and processing into the statistics text.
    void StatFillCfg(const AudioDevices& devices);

    StreamNetwork network;
    StreamProcessing processing;
    StreamProtection protection;
    AdaptiveRate adaptiveRate;
    StreamCodecs codecs;
    StreamStatistics statistics;
    StreamMedia media;

private:
    bool resumeProcessing();
    bool resumeTransport();
    bool resumeMedia();
    void showGainTarget(size_t row, int code, const qivmme::AgcConfig& config);

    const StreamServices& _services;
    TrafficTotals& _closedTraffic;
    ModuleTimer _sampleTimer;
};

} // namespace rtc::mvc
