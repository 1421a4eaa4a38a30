#pragma once

#include "rtc/src/client/qod/QodTypes.h"

#include <memory>
#include <mutex>
#include <string>

namespace rtc::qod {

/// One end of a room's media link. It numbers and stamps the packets that go out, repairs loss in both directions,
/// estimates what can be received, probes what can be sent, and carries requests for layers and key frames. It has no
/// thread and no socket: its owner feeds it the datagrams that arrive and calls `Process` every 30 ms.
///
/// Any thread may call it. The transport and the observers are called on that thread, each under a lock of its own, so
/// none of them is running once it has been replaced. An observer may call everything but the observers' setters.
class QodQodcImpl {
public:
    explicit QodQodcImpl(std::string name = {});
    ~QodQodcImpl();

    /// The name begins the session's log lines.
    void SetName(std::string name);
    void SetSelfIndex(uint16_t index);
    /// Null takes each of them away.
    void RegisterSendTransport(QodTransport* transport);
    void SetFeedbackObserver(QodcFeedbackObserver* observer);
    void SetNetworkObserver(QodcNetworkObserver* observer);

    void configure(const SessionSettings& settings);
    void setRates(const RateSettings& rates);
    /// What the encoder would need for the layers that are asked of it; probing stops there.
    void SetRequiredUploadBitrate(uint32_t bps);

    /// Gives the transport's result, 0 without a transport, and -1 for a payload beyond MaxPayload.
    int BuildQODheaderAndSend(uint16_t senderIndex, uint8_t layerId, PacketType type, uint8_t flagByte,
                              ByteSpan payload);
    /// These give 0 when the datagram was sent, else -1. A WAD is repeated until the peer acknowledges it.
    int RequestKeyFrame(uint16_t targetIndex, PacketType streamType);
    int SendSvcLevelRequest(uint16_t toIndex, uint16_t appType, const LayerLevels& levels, bool needIDR);
    int SendWad(uint16_t appType, ByteSpan data);
    int SendAppData(ByteSpan data);

    /// Counts a packet. True when its payload is to be delivered, which padding and duplicates are not.
    bool ReceiveMedia(const QodHeaderInfo& header);
    /// Acts on a control datagram. False, with nothing done, when it is malformed.
    bool ReceiveQodc(ByteSpan datagram);
    /// Sends what is due: the report, a list of missing packets, repeated WADs, probes, the keepalive.
    void Process();

    /// Rates are in bit/s, over the last two seconds.
    Counters GetSendCounters() const;
    uint32_t GetSendRate() const;
    Counters GetReceiveCounters() const;
    uint32_t GetReceiveRate() const;
    RoundTrip GetRtt() const;
    RemoteReport GetRemoteReport() const;
    /// Nothing until a report has told of received packets.
    std::optional<ReceiveReport> GetReceiveReport() const;
    Jam jam() const;
    uint32_t GetTargetUploadBitrate() const;
    uint32_t GetDownloadEstimate() const;
    /// From 1 (poor) to 5; 0 until there is an estimate. There is no such level for the upload.
    uint32_t GetDownloadLevel() const;

private:
    struct State;
    struct Outbox;

    /// Nothing without a transport.
    std::optional<int> send(ByteSpan datagram);
    int sendControl(const std::optional<Bytes>& datagram);
    void deliver(const Outbox& outbox);

    mutable std::mutex _stateMutex;
    const std::unique_ptr<State> _state;

    std::mutex _transportMutex;
    QodTransport* _transport = nullptr;

    std::mutex _observerMutex;
    QodcFeedbackObserver* _feedbackObserver = nullptr;
    QodcNetworkObserver* _networkObserver = nullptr;
};

} // namespace rtc::qod
