#pragma once

#include "rtc/media/api/Transport.h"
#include "rtc/media/api/VoiceObservers.h"
#include "rtc/mme/common/StreamEncryption.h"
#include "rtc/mvc/MvcTypes.h"

#include <variant>

namespace rtc::mvc {

/// Where a stream with sockets of its own receives RTP; RTCP has the next port.
struct LocalAddress {
    std::string ip;
    uint16_t port = 0;
};

using StreamTransport = std::variant<LocalAddress, MVC_SEND_E, MVC_SEND_EL, MVC_SEND_EN>;

/// What the engine calls for each packet of one stream, on its own threads and without the module lock: the stream's
/// encryption layers and its send callback.
class PacketPath : public qivmme::Transport, public qivmme::VoEFrameTransport, public StreamEncryption {
public:
    PacketPath(MVC_STREAM_ID id, StreamTransport transport)
        : StreamEncryption(id), _id(id), _transport(std::move(transport)) {}

    /// The stream's address or send callback, or null when its transport is of another kind.
    template <class Kind>
    const Kind* as() const {
        return std::get_if<Kind>(&_transport);
    }

    bool sendRtp(int channel, ByteSpan packet, uint32_t level) override;
    bool sendRtcp(int channel, ByteSpan packet) override;
    bool sendFrame(int channel, ByteSpan frame, uint32_t timestamp) override;

private:
    bool send(ByteSpan packet, bool isRtp, uint8_t level) const;

    const MVC_STREAM_ID _id;
    const StreamTransport _transport;
};

} // namespace rtc::mvc
