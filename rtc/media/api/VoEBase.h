#pragma once

#include "rtc/media/api/VoiceObservers.h"

namespace qivmme {

/// Channels and their life. Starting what runs, and stopping what doesn't, succeeds.
class VoEBase {
public:
    virtual ~VoEBase() = default;

    /// Starts the engine's 10 ms clock. It opens no sound device: that is for Mdl_AudioInputStart and its like.
    virtual int Init() = 0;
    /// Deletes all channels and ends all recordings. No callback runs afterwards.
    virtual int Terminate() = 0;
    virtual int RegisterVoiceEngineObserver(VoiceEngineObserver& observer) = 0;

    /// Gives the channel, or -1. Numbers start at 0 and are not used again.
    virtual int CreateChannel() = 0;
    /// No callback of the channel runs afterwards.
    virtual int DeleteChannel(int channel) = 0;

    virtual int StartReceive(int channel) = 0;
    virtual int StopListen(int channel) = 0;
    /// The channel joins the playout mix, with what it receives and with its local file.
    virtual int StartPlayout(int channel) = 0;
    virtual int StopPlayout(int channel) = 0;
    /// Sends PCMU until a send codec is set.
    virtual int StartSend(int channel) = 0;
    /// No media packet leaves afterwards.
    virtual int StopSend(int channel) = 0;

    /// On: the channel sends the playout mix of all others along with the microphone.
    virtual int SetPlayoutMixedChannelStatus(int channel, bool on) = 0;

    /// Binds the channel's own UDP sockets.
    virtual int SetLocalReceiver(int channel, uint16_t rtpPort, uint16_t rtcpPort, const std::string& ip) = 0;
    /// Without `rtcpPort` it is the one after `rtpPort`. A channel with the caller's transport accepts and ignores it.
    virtual int SetSendDestination(int channel, uint16_t rtpPort, const std::string& ip,
                                   std::optional<uint16_t> rtcpPort) = 0;

    /// The least delay that the jitter buffer keeps, and the most packets that it holds; -1 leaves a value as it is.
    virtual int SetJitterBuffer(int channel, int delayMs, int packets) = 0;
    virtual int GetJitterBuffer(int channel, int& delayMs, int& packets) = 0;

    /// The VoiceError of the last call that failed.
    virtual int LastError() = 0;
};

} // namespace qivmme
