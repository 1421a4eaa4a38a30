#pragma once

#include "rtc/mme/srtp/CryptHooks.h"
#include "rtc/mme/srtp/SrtpPolicy.h"
#include "rtc/mvd/MvdTypes.h"

#include <array>

// A stream's RTP and RTCP behaviour. Unless it says otherwise, a setting counts from the next Mvd_ProcStart.

/// At once.
int Mvd_RtcpEnable(MVD_STREAM_ID id, bool enable);
int Mvd_RtcpEnableMux(MVD_STREAM_ID id, bool enable);
int Mvd_RtcpAppSend(MVD_STREAM_ID id, uint32_t subtype, uint32_t name, rtc::ByteSpan data);

/// Gives a header extension its element id (at most 14; 0 switches it off), at once. Types 0 and 1 ("EAL") and 2
/// ("CVO") are the picture's orientation, 3 ("APP") is application data, 4 ("PID") the picture id.
int Mvd_RtpSetExt(MVD_STREAM_ID id, uint32_t type, uint32_t elementId);

/// Remote image control lets the peer zoom and pan our camera, and us the peer's. Its requests travel in the "APP"
/// extension, whose element id is the request type.
int Mvd_RicSetRtpExt(MVD_STREAM_ID id, uint32_t requestType);
int Mvd_RicSetEnable(MVD_STREAM_ID id, bool enable);

/// The size of the largest RTP packet, with all its headers; at once.
int Mvd_TptSetMtu(MVD_STREAM_ID id, uint32_t bytes);
/// Has a stream with sockets of its own imitate a bad network.
int Mvd_TptSetLimit(MVD_STREAM_ID id, uint32_t delayMs, uint32_t jitterMs, uint32_t lossPercent, uint32_t bandwidthBps,
                    uint32_t outOfOrderPercent, uint32_t bufferLength, uint32_t last);
/// Takes the place of the round trip that RTCP measures. Stream 0 means the first open stream.
int Mvd_SetExternalRtt(MVD_STREAM_ID id, uint32_t rttMs);

/// A key frame every so often (10 s until set; 0 means only on request), and `count` of them a second apart at first.
int Mvd_TptSetKeyInterval(MVD_STREAM_ID id, uint32_t milliseconds);
int Mvd_TptSetKeyRepeat(MVD_STREAM_ID id, uint32_t count);
/// Whether MVD_EVNT_KEY_FRAME_WANTED is raised; at once.
int Mvd_TptEnableKeyReqNotify(MVD_STREAM_ID id, bool enable);
/// Stream 0 means the first open stream.
int Mvd_TptSendKeyFrame(MVD_STREAM_ID id);
/// These two also reach a started stream.
int Mvd_TptEnableFir(MVD_STREAM_ID id, bool enable);
int Mvd_TptEnableTmmbr(MVD_STREAM_ID id, bool enable);

int Mvd_TptEnableNack(MVD_STREAM_ID id, bool enable);
/// With both NACK and FEC on: NACK alone below the low round trip, FEC alone above the high one. -1 means no bound.
int Mvd_TptSetNackParam(MVD_STREAM_ID id, int32_t lowRttMs, int32_t highRttMs);
int Mvd_TptEnableRtx(MVD_STREAM_ID id, bool enable, uint32_t payloadType);
/// These two count from the next Mvd_SetSendPayload.
int Mvd_TptEnableRpsi(MVD_STREAM_ID id, bool enable);
int Mvd_TptEnableSmallNalu(MVD_STREAM_ID id, bool enable);

/// The payload types that RED protects. The stream only keeps them.
struct MvdRedParm {
    uint32_t count = 0;
    std::array<uint8_t, 12> payloadTypes{};
};

/// RED with ULPFEC.
int Mvd_RedSetEnable(MVD_STREAM_ID id, bool enable);
int Mvd_RedSetPayload(MVD_STREAM_ID id, uint32_t redPayloadType, uint32_t fecPayloadType);
int Mvd_RedSetParm(MVD_STREAM_ID id, const MvdRedParm& parm);
/// FEC packets for every 255 media packets, in place of what the loss reports ask for; at once.
int Mvd_SetFECFixedProtection(MVD_STREAM_ID id, bool enable, uint32_t factor);

/// For a stream that travels over reliable UDP: it sends at the rate it is told, and RED, NACK, RTX, TMMBR, RPSI and
/// adaptive rate are off.
int Mvd_RUdpSetEnable(MVD_STREAM_ID id, bool enable);
int Mvd_RUdpSetRate(MVD_STREAM_ID id, uint32_t kbps);

/// A stream has the encryption layers 0 to 2. A packet is encrypted by the enabled ones from 2 down, and decrypted
/// from 0 up. Hooks run like a send callback.
int Mvd_EncrypInit(MVD_STREAM_ID id, uint32_t layer, rtc::CryptHooks hooks);
int Mvd_EncryptEnable(MVD_STREAM_ID id, uint32_t layer, bool enable);

/// SRTP is the layer 2. A policy counts from the next packet; see rtc::SrtpContext.
int Mvdw_SrtpSetSend(MVD_STREAM_ID id, const rtc::SrtpPolicy& policy);
int Mvdw_SrtpSetRecv(MVD_STREAM_ID id, const rtc::SrtpPolicy& policy);
int Mvdw_SrtpEnableSend(MVD_STREAM_ID id, bool enable);
int Mvdw_SrtpEnableRecv(MVD_STREAM_ID id, bool enable);
