#include "rtc/src/client/rtmp/RtmpConnection.h"

#include "rtc/src/client/base/RoomLog.h"

#include <algorithm>
#include <librtmp/log.h>
#include <librtmp/rtmp.h>
#include <mutex>
#include <sys/socket.h>

namespace vyx {
namespace {

constexpr int TimeoutSeconds = 10;

/// librtmp sets its globals up at their first use, without a lock.
RTMP* newRtmp() {
    static constinit std::mutex globals;
    const std::lock_guard lock(globals);
    // Its lines go to the standard error, and may hold the stream's key.
    if (RTMP_LogGetLevel() != RTMP_LOGCRIT)
        RTMP_LogSetLevel(RTMP_LOGCRIT);
    RTMP* rtmp = RTMP_Alloc();
    if (!rtmp)
        throw std::bad_alloc();
    RTMP_Init(rtmp);
    return rtmp;
}

RTMPPacket headerOf(const FlvMessage& message) {
    using Kind = FlvMessage::Kind;
    const Kind kind = message.kind;
    RTMPPacket packet{};
    packet.m_packetType = kind == Kind::Metadata ? RTMP_PACKET_TYPE_INFO
                          : kind == Kind::Video  ? RTMP_PACKET_TYPE_VIDEO
                                                 : RTMP_PACKET_TYPE_AUDIO;
    packet.m_nChannel = kind == Kind::Metadata ? 3 : kind == Kind::Video ? 4 : 5;
    packet.m_headerType = kind == Kind::Audio ? RTMP_PACKET_SIZE_MEDIUM : RTMP_PACKET_SIZE_LARGE;
    packet.m_hasAbsTimestamp = kind != Kind::Metadata;
    packet.m_nTimeStamp = message.timestampMs;
    packet.m_nBodySize = message.body.size();
    return packet;
}

} // namespace

RtmpConnection::RtmpConnection(std::string url) : _url(std::move(url)), _rtmp(newRtmp()) {
    _rtmp->Link.timeout = TimeoutSeconds;
}

RtmpConnection::~RtmpConnection() {
    RTMP_Close(_rtmp);
    RTMP_Free(_rtmp);
}

bool RtmpConnection::connect(const std::function<bool()>& isWanted) {
    if (!RTMP_SetupURL(_rtmp, _url.data()))
        return false;
    RTMP_EnableWrite(_rtmp);
    if (!RTMP_Connect(_rtmp, nullptr))
        return false;
    // librtmp limits only the wait for input.
    const timeval limit{TimeoutSeconds, 0};
    setsockopt(RTMP_Socket(_rtmp), SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
    return publish(isWanted);
}

// In place of RTMP_ConnectStream, which can't be broken off. With each answer that it is given, librtmp takes the next
// step.
bool RtmpConnection::publish(const std::function<bool()>& isWanted) {
    RTMPPacket answer{};
    while (!_rtmp->m_bPlaying && isWanted() && RTMP_IsConnected(_rtmp) && RTMP_ReadPacket(_rtmp, &answer)) {
        if (isWanted() && RTMPPacket_IsReady(&answer) && answer.m_nBodySize > 0)
            RTMP_ClientPacket(_rtmp, &answer);
        RTMPPacket_Free(&answer);
    }
    return _rtmp->m_bPlaying;
}

bool RtmpConnection::send(const FlvMessage& message) {
    // librtmp writes the chunk headers in front of the body, and over parts of it.
    std::vector<char> buffer(RTMP_MAX_HEADER_SIZE + message.body.size());
    RTMPPacket packet = headerOf(message);
    packet.m_nInfoField2 = _rtmp->m_stream_id;
    packet.m_body = buffer.data() + RTMP_MAX_HEADER_SIZE;
    std::ranges::copy(message.body, packet.m_body);
    if (RTMP_SendPacket(_rtmp, &packet, /*queue=*/0))
        return true;
    log(LogWarning, "RTMP_SendPacket failure, should not happen!");
    return RTMP_IsConnected(_rtmp);
}

} // namespace vyx
