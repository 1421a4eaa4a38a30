#pragma once

#include "rtc/mme/srtp/CryptHooks.h"
#include "rtc/mme/srtp/SrtpPolicy.h"
#include "rtc/mvc/MvcTypes.h"

// The life of a stream: open it, give it a codec, switch its directions on, close it. Every open applies the
// provisioned "audio.*" settings to the new stream.

/// A stream with UDP sockets of its own: RTP on `port`, RTCP on the next.
int Mvc_Open(const std::string& localIp, uint32_t port, MVC_STREAM_ID& id);
/// Streams whose packets leave through `send` and come in through Mvc_TptRecvData. One that is opened with `suspend`
/// stays suspended until Mvc_ResumeAllStrm.
int Mvc_OpenE(MVC_SEND_E send, bool suspend, MVC_STREAM_ID& id);
int Mvc_OpenEL(MVC_SEND_EL send, bool suspend, MVC_STREAM_ID& id);
/// For a live push: the stream sends the microphone mixed with all that is played.
int Mvc_OpenEN(MVC_SEND_EN send, bool suspend, MVC_STREAM_ID& id);
/// Once this has returned, the stream's callbacks neither run nor will.
int Mvc_Close(MVC_STREAM_ID id);

/// Gives every suspended stream a channel, with all its settings.
int Mvc_ResumeAllStrm();

/// Each of these three is off until it is switched on.
int Mvc_SetSend(MVC_STREAM_ID id, bool on);
int Mvc_SetRecv(MVC_STREAM_ID id, bool on);
int Mvc_SetPlay(MVC_STREAM_ID id, bool on);
/// Off mutes the microphone for the stream, or for MVC_STREAM_ALL. A resumption mutes unless this was switched on.
int Mvc_SetRec(MVC_STREAM_ID id, bool on);

/// Hands the stream a received RTP or RTCP packet.
int Mvc_TptRecvData(MVC_STREAM_ID id, rtc::ByteSpan packet);

/// RTCP goes to the next port, or to the same one when it is multiplexed.
int Mvc_SetRmtAddr(MVC_STREAM_ID id, const std::string& ip, uint32_t port);
int Mvc_SetRmtAddrX(MVC_STREAM_ID id, const std::string& ip, uint32_t rtpPort, uint32_t rtcpPort);

/// Succeeds and changes nothing: RTCP is always on.
int Mvc_RtcpEnable(MVC_STREAM_ID id, bool enable);
/// Matters only to a stream with sockets of its own.
int Mvc_RtcpEnableMux(MVC_STREAM_ID id, bool enable);
/// Succeeds and changes nothing.
int Mvc_RtpSetBreakTimeLen(uint32_t seconds);
/// Has each packet's level measured for the send callback and, with `inRtp`, written into a header extension.
int Mvc_IndicateAudioLevel(MVC_STREAM_ID id, bool enable, bool inRtp, uint8_t extensionId);
/// Has a stream with sockets of its own imitate a bad network.
int Mvc_TptSetLimit(MVC_STREAM_ID id, uint32_t delayMs, uint32_t jitterMs, uint32_t lossPercent, uint32_t bandwidthBps,
                    uint32_t outOfOrderPercent, uint32_t bufferLength, uint32_t unused);

/// A stream has the encryption layers 0 to 2. A packet is encrypted by the enabled ones from 2 down, and decrypted
/// from 0 up. Hooks run like a send callback, or inside Mvc_TptRecvData.
int Mvc_EncrypInit(MVC_STREAM_ID id, uint32_t layer, rtc::CryptHooks hooks);
int Mvc_EncryptEnable(MVC_STREAM_ID id, uint32_t layer, bool enable);

/// SRTP is layer 2; see rtc::SrtpContext.
int Mvcw_SrtpSetSend(MVC_STREAM_ID id, const rtc::SrtpPolicy& policy);
int Mvcw_SrtpSetRecv(MVC_STREAM_ID id, const rtc::SrtpPolicy& policy);
int Mvcw_SrtpEnableSend(MVC_STREAM_ID id, bool enable);
int Mvcw_SrtpEnableRecv(MVC_STREAM_ID id, bool enable);
