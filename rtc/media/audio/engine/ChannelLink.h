#pragma once

#include "rtc/media/api/VoiceObservers.h"
#include "rtc/media/audio/channel/ChannelOutput.h"
#include "rtc/media/rtp/PacketPort.h"

namespace qivmme::audio {

/// A channel's ties to the engine's user: its port and its observers. Any thread may call, but never under the engine's
/// lock: these calls run the user's code, or wait for it.
class ChannelLink {
public:
    using EngineObserver = CallbackSlot<VoiceEngineObserver>;

    ChannelLink(int channel, EngineObserver& observer, rtp::UdpSockets::Listener onDatagram);

    void deliver(const ChannelOutput& output);
    /// Off, it holds back media packets that have been made already.
    void setSending(bool sending) { _media.set(sending ? &_port : nullptr); }
    /// No callback runs afterwards.
    void close();

    rtp::PacketPort& port() { return _port; }
    void setFrameTransport(VoEFrameTransport* transport) { _frameTransport.set(transport); }
    void setRtcpObserver(VoERTCPObserver* observer) { _rtcpObserver.set(observer); }
    void setFileObserver(VoEFileObserver* observer) { _fileObserver.set(observer); }

    bool setDscp(int dscp);
    int dscp() const { return _dscp; }

private:
    const int _channel;
    rtp::PacketPort _port;
    CallbackSlot<rtp::PacketPort> _media;
    CallbackSlot<VoEFrameTransport> _frameTransport;
    CallbackSlot<VoERTCPObserver> _rtcpObserver;
    CallbackSlot<VoEFileObserver> _fileObserver;
    CallbackSlot<EngineObserver> _engineObserver;
    std::atomic<int> _dscp = 0;
};

} // namespace qivmme::audio
