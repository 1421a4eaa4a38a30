#pragma once

#include "rtc/media/api/Transport.h"
#include "rtc/media/api/VideoObservers.h"
#include "rtc/mme/common/StreamEncryption.h"
#include "rtc/mvd/MvdTypes.h"

#include <variant>

namespace rtc::mvd {

/// Where a stream's packets go: nowhere but its own sockets, or to one of the three kinds of send callback.
using SendCallback = std::variant<std::monostate, MVD_SEND_E, MVD_SEND_EL, MVD_SEND_EN>;

/// What the engine calls for every packet of one stream, on its own threads and without the module lock. The stream
/// deletes its channel before this goes.
class PacketPath final : public qivmme::Transport, public qivmme::ViENalTransport, public StreamEncryption {
public:
    PacketPath(MVD_STREAM_ID id, SendCallback send) : StreamEncryption(id), _id(id), _send(std::move(send)) {}

    bool hasSockets() const { return std::holds_alternative<std::monostate>(_send); }
    bool sendsNalUnits() const { return std::holds_alternative<MVD_SEND_EN>(_send); }

    bool sendRtp(int channel, ByteSpan packet, uint32_t info) override;
    bool sendRtcp(int channel, ByteSpan packet) override;
    bool sendNalUnit(int channel, ByteSpan unit, uint32_t timestamp, bool lastOfFrame) override;

private:
    bool sendPacket(ByteSpan packet, bool isRtp, uint32_t info) const;

    const MVD_STREAM_ID _id;
    const SendCallback _send;
};

} // namespace rtc::mvd
