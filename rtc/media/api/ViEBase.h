#pragma once

namespace qivmme {

class VoiceEngine;

/// A relay source of this kind is the main picture of a composition; any other kind is a tile.
constexpr int MainRelayKind = 2;

/// Channels and their life.
class ViEBase {
public:
    virtual ~ViEBase() = default;

    virtual int Init() = 0;
    /// The voice engine must live until it is replaced, or taken away with null.
    virtual int SetVoiceEngine(VoiceEngine* voiceEngine) = 0;

    virtual int CreateChannel(int& channel) = 0;
    /// Ends all that the channel does, its recordings and relays too. No callback of it runs afterwards.
    virtual int DeleteChannel(int channel) = 0;

    /// Keeps the received pictures in step with the sound of a voice channel.
    virtual int ConnectAudioChannel(int channel, int voiceChannel) = 0;
    virtual int DisconnectAudioChannel(int channel) = 0;

    /// Makes the pictures of `from` a source of the encoder of `to`: those it decodes, and those of its own capture.
    virtual int ConnectOtherChannel(int from, int to, int kind) = 0;
    virtual int DisconnectOtherChannel(int from, int to) = 0;

    virtual int StartSend(int channel) = 0;
    /// No media packet leaves afterwards.
    virtual int StopSend(int channel) = 0;
    virtual int StartReceive(int channel) = 0;
    virtual int StopReceive(int channel, bool keepRtcp) = 0;

    /// The ViEError of the last call that failed. Reading clears it.
    virtual int LastError() = 0;
};

} // namespace qivmme
