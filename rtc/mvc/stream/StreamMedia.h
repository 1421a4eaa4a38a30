#pragma once

#include "rtc/mvc/stream/StreamNetwork.h"

namespace rtc::mvc {

/// Whether a stream sends, receives, plays and records, and its DTMF.
class StreamMedia {
public:
    /// What was last asked for, whatever came of it.
    struct Requests {
        bool send = false;
        bool receive = false;
        bool play = false;
        bool record = false;
    };

    /// Hears of the changes that the engine has accepted.
    class Listener {
    public:
        virtual void onSending(bool on) = 0;
        virtual void onReceiving(bool on) = 0;

    protected:
        ~Listener() = default;
    };

    StreamMedia(StreamChannel& channel, const StreamNetwork& network, Listener& listener)
        : _channel(channel), _network(network), _listener(listener) {}

    const Requests& requests() const { return _requests; }
    bool isPlayoutStopped() const { return _playoutStopped; }
    bool isInputMuted() const { return _inputMuted; }

    int SetSend(bool on);
    int SetRecv(bool on);
    int SetPlay(bool on);
    int SetRec(bool on);

    /// In band as the tone of a key, 0 to 15, or else as any event up to 255. A suspended stream keeps the last one.
    int DtmfSend(uint8_t event, uint32_t lengthMs, bool inBand);
    /// Sends the one that was kept, once.
    void sendPendingDtmf();

private:
    struct Dtmf {
        uint8_t event;
        uint32_t lengthMs;
        bool inBand;
    };

    StreamChannel& _channel;
    const StreamNetwork& _network;
    Listener& _listener;
    Requests _requests;
    bool _playoutStopped = false;
    bool _inputMuted = false;
    std::optional<Dtmf> _pendingDtmf;
};

} // namespace rtc::mvc
