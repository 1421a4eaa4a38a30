#pragma once

#include "rtc/mme/srtp/SrtpContext.h"
#include "rtc/mvd/stream/PacketPath.h"
#include "rtc/mvd/stream/StreamState.h"

namespace rtc::mvd {

/// Takes the received frames in place of the decoder.
struct DecodeBypass final : qivmme::ViEDecodeProcess {
    using Callback = std::function<void(MVD_STREAM_ID id, ByteSpan frame)>;

    DecodeBypass(MVD_STREAM_ID streamId, Callback onFrame) : id(streamId), callback(std::move(onFrame)) {}
    void onCodedFrame(int, ByteSpan frame) override { callback(id, frame); }

    const MVD_STREAM_ID id;
    const Callback callback;
};

/// How a stream's packets come and go: addresses or callbacks, limits, time-outs and encryption.
class StreamNetwork {
public:
    StreamNetwork(StreamState& stream, SendCallback send);

    bool hasSockets() const { return _path.hasSockets(); }
    void setLocalAddress(std::string_view ip, uint16_t port);

    /// An RTCP port of 0 follows from the RTP port.
    int SetRmtAddr(std::string_view ip, uint16_t rtpPort, uint16_t rtcpPort);
    int RtcpEnableMux(bool on);
    int TptSetMtu(uint32_t bytes);
    int TptSetLimit(const qivmme::LinkLimits& limits);
    /// When silence is reported as a time-out, and as a pause; 0 is never.
    int RtpSetTimeout(uint32_t longSeconds, uint32_t shortSeconds);

    int TptRecvData(ByteSpan packet) const;
    /// One datagram from the stream's own RTP or RTCP socket.
    int TptSendData(ByteSpan data, std::string_view ip, uint16_t port, bool fromRtpSocket) const;

    int EncrypInit(uint32_t layer, CryptHooks hooks);
    int EncryptEnable(uint32_t layer, bool on);
    SrtpContext& srtp() { return _srtp; }

    /// Received frames go to `bypass`, which runs like a send callback, in place of the decoder; empty ends that.
    int SetDecodeByPass(DecodeBypass::Callback bypass);
    int applyDecodeBypass();

    /// The steps of making, restoring and deleting a channel.
    int setUpChannel(qivmme::ViENetworkObserver& observer);
    int StrmSetRmtAddr();
    int restoreEncryption();
    void leaveChannel() const;

private:
    bool sendsPacketsToCallback() const { return !_path.hasSockets() && !_path.sendsNalUnits(); }

    StreamState& _stream;
    TransportSettings& _settings;
    PacketPath _path;
    SrtpContext _srtp;
    std::optional<DecodeBypass> _bypass;
};

} // namespace rtc::mvd
