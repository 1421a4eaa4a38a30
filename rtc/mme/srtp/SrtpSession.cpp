#include "rtc/mme/srtp/SrtpSession.h"

#include "rtc/src/toolbox/Endian.h"

#include <algorithm>
#include <arpa/inet.h>
#include <array>
#include <srtp2/crypto_types.h>
#include <srtp2/srtp.h>

namespace rtc {
namespace {

constexpr int RtcpTagLength = 10;
constexpr int RtcpIndexLength = 4;
constexpr unsigned long ReplayWindow = 128;

struct PacketHead {
    bool isRtcp;
    uint32_t ssrc;
};

/// None for a packet that is shorter than its fixed header.
std::optional<PacketHead> readHead(ByteSpan packet) {
    if (packet.size() < 2)
        return std::nullopt;
    const uint8_t type = packet[1];
    const bool isRtcp = type == 192 || type == 195 || (type >= 200 && type <= 207);
    const size_t ssrcAt = isRtcp ? 4 : 8;
    if (packet.size() < ssrcAt + sizeof(uint32_t))
        return std::nullopt;
    return PacketHead{isRtcp, loadBigEndian<uint32_t>(&packet[ssrcAt])};
}

srtp_cipher_type_id_t aesCipherFor(size_t keyLength) {
    if (keyLength == SRTP_AES_ICM_256_KEY_LEN_WSALT)
        return SRTP_AES_ICM_256;
    return keyLength == SRTP_AES_ICM_192_KEY_LEN_WSALT ? SRTP_AES_ICM_192 : SRTP_AES_ICM_128;
}

srtp_crypto_policy_t cryptoPolicy(const SrtpPolicy& policy, SrtpPolicy::Services services) {
    srtp_crypto_policy_t crypto{};
    crypto.cipher_type = SRTP_NULL_CIPHER;
    crypto.auth_type = SRTP_NULL_AUTH;
    // Also without a cipher: libsrtp derives the authentication key from that many bytes.
    crypto.cipher_key_len = int(policy.key.size());
    if (policy.cipher == SrtpPolicy::Cipher::AesCounterMode)
        crypto.cipher_type = aesCipherFor(policy.key.size());
    if (policy.authentication == SrtpPolicy::Authentication::HmacSha1) {
        crypto.auth_type = SRTP_HMAC_SHA1;
        crypto.auth_key_len = policy.authKeyLength;
        crypto.auth_tag_len = policy.authTagLength;
    }
    static_assert(int(SrtpPolicy::Services::Confidentiality) == sec_serv_conf &&
                  int(SrtpPolicy::Services::Both) == sec_serv_conf_and_auth);
    crypto.sec_serv = services <= SrtpPolicy::Services::Both ? srtp_sec_serv_t(services) : sec_serv_none;
    return crypto;
}

srtp_err_status_t addToSession(srtp_t session, const SrtpPolicy& policy, uint32_t ssrc) {
    // libsrtp reads a whole key and salt, however few bytes the policy has.
    std::array<uint8_t, SrtpPolicy::MaxKeyLength> key{};
    std::ranges::copy(policy.key, key.begin());

    srtp_policy_t stream{};
    stream.ssrc = {ssrc_specific, ssrc};
    stream.rtp = cryptoPolicy(policy, policy.rtpServices);
    stream.rtcp = cryptoPolicy(policy, policy.rtcpServices);
    stream.rtcp.auth_tag_len = RtcpTagLength;
    stream.key = key.data();
    stream.window_size = ReplayWindow;
    stream.allow_repeat_tx = 1;
    return srtp_add_stream(session, &stream);
}

size_t trailerLength(const SrtpPolicy& policy, bool isRtcp) {
    return isRtcp ? RtcpIndexLength + RtcpTagLength : cryptoPolicy(policy, policy.rtpServices).auth_tag_len;
}

} // namespace

SrtpSession::SrtpSession(uint32_t streamId, const ModuleLog& log) : _streamId(streamId), _log(log) {}

SrtpSession::~SrtpSession() {
    if (_session)
        srtp_dealloc(_session);
}

int SrtpSession::setSendPolicy(const SrtpPolicy& policy) {
    return setPolicy(_send, policy);
}

int SrtpSession::setRecvPolicy(const SrtpPolicy& policy) {
    return setPolicy(_recv, policy);
}

int SrtpSession::setPolicy(Direction& direction, const SrtpPolicy& policy) {
    if (policy.key.size() > SrtpPolicy::MaxKeyLength || policy.authKeyLength < 0 || policy.authTagLength < 0)
        return ZOS_FAILED;
    const std::lock_guard lock(_mutex);
    if (!_library)
        _library.emplace();
    if (!_session && srtp_create(&_session, nullptr) != srtp_err_status_ok)
        return ZOS_FAILED;
    for (const uint32_t ssrc : direction.ssrcs)
        removeStream(ssrc);
    direction.ssrcs.clear();
    direction.policy = policy;
    return ZOS_OK;
}

int SrtpSession::protect(ByteSpan packet, std::span<uint8_t> output) {
    const auto head = readHead(packet);
    const std::lock_guard lock(_mutex);
    if (!head || (!_send.ssrcs.contains(head->ssrc) && !addStream(_send, head->ssrc)))
        return 0;
    if (packet.size() + trailerLength(*_send.policy, head->isRtcp) > output.size())
        return 0;

    std::ranges::copy(packet, output.begin());
    int length = int(packet.size());
    const auto status = (head->isRtcp ? srtp_protect_rtcp : srtp_protect)(_session, output.data(), &length);
    if (status == srtp_err_status_ok)
        return length;
    _log.error("%s stream <%u> failed <%d>", head->isRtcp ? "SrtcpEncrypt" : "SrtpEncrypt", _streamId, status);
    return 0;
}

int SrtpSession::unprotect(ByteSpan packet, std::span<uint8_t> output) {
    const auto head = readHead(packet);
    if (!head || packet.size() > output.size())
        return -1;
    const std::lock_guard lock(_mutex);
    const bool isNew = !_recv.ssrcs.contains(head->ssrc);
    if (isNew && _send.ssrcs.contains(head->ssrc)) {
        _log.error("SrtpChkRecvStrm <%u> for 0x%X.", _streamId, head->ssrc);
        return -1;
    }
    if (isNew && !addStream(_recv, head->ssrc))
        return -1;

    std::ranges::copy(packet, output.begin());
    int length = int(packet.size());
    const auto status = (head->isRtcp ? srtp_unprotect_rtcp : srtp_unprotect)(_session, output.data(), &length);
    if (status == srtp_err_status_ok)
        return length;
    _log.error("%s stream <%u> failed <%d>", head->isRtcp ? "SrtcpDecrypt" : "SrtpDecrypt", _streamId, status);
    // Otherwise whoever forges SSRCs could make the session grow without end.
    if (isNew) {
        removeStream(head->ssrc);
        _recv.ssrcs.erase(head->ssrc);
    }
    return -1;
}

bool SrtpSession::addStream(Direction& direction, uint32_t ssrc) {
    _log.info("%s <%u> for 0x%X.", direction.name, _streamId, ssrc);
    const auto status = direction.policy ? addToSession(_session, *direction.policy, ssrc) : srtp_err_status_no_ctx;
    if (status != srtp_err_status_ok) {
        _log.error("%s <%u> failed <%d>", direction.name, _streamId, status);
        return false;
    }
    direction.ssrcs.insert(ssrc);
    return true;
}

void SrtpSession::removeStream(uint32_t ssrc) {
    // Unlike the policy, this takes the SSRC in network order.
    srtp_remove_stream(_session, htonl(ssrc));
}

} // namespace rtc
