#pragma once

#include "rtc/mvd/MvdTypes.h"

#include <string_view>

// The life of a stream: open it, give it a codec, a source and a name, start it, close it. Every open applies the
// provisioned "video.*" settings to the new stream.

/// A stream with UDP sockets of its own: RTP on `port`, RTCP on the next.
int Mvd_Open(std::string_view localIp, uint32_t port, MVD_STREAM_ID& id);
/// Streams whose packets leave through `send` and come in through Mvd_TptRecvData. One that is opened with `defer` is
/// suspended until Mvd_ResumeAllStrm.
int Mvd_OpenE(MVD_SEND_E send, bool defer, MVD_STREAM_ID& id);
int Mvd_OpenEL(MVD_SEND_EL send, bool defer, MVD_STREAM_ID& id);
int Mvd_OpenEN(MVD_SEND_EN send, bool defer, MVD_STREAM_ID& id);
/// Once this has returned, the stream's send callback neither runs nor will.
int Mvd_Close(MVD_STREAM_ID id);

/// Gives every suspended stream a channel, with all its settings, and restarts those that were started.
int Mvd_ResumeAllStrm();

/// The render id under which the received pictures go to the device layer; at most 511 bytes.
int Mvd_SetUniqueName(MVD_STREAM_ID id, std::string_view name);
/// Keeps the received picture in step with that voice stream, if the lip-sync option is on.
int Mvd_SetAudioSync(MVD_STREAM_ID id, uint32_t voiceStream);

/// RTCP goes to the next port, or to the same one when it is multiplexed.
int Mvd_SetRmtAddr(MVD_STREAM_ID id, std::string_view ip, uint32_t port);
int Mvd_SetRmtAddrX(MVD_STREAM_ID id, std::string_view ip, uint32_t rtpPort, uint32_t rtcpPort);

/// When it fails, the stream is started, but can't send or receive. Mvd_TptSetSend and Mvd_TptSetRecv try again.
int Mvd_ProcStart(MVD_STREAM_ID id);
int Mvd_ProcStop(MVD_STREAM_ID id);
/// Whether a started stream sends and receives. Both are on until they are switched off. These fail when the stream is
/// started and can't do so.
int Mvd_TptSetSend(MVD_STREAM_ID id, bool on);
int Mvd_TptSetRecv(MVD_STREAM_ID id, bool on);

/// Hands the stream a received RTP or RTCP packet.
int Mvd_TptRecvData(MVD_STREAM_ID id, rtc::ByteSpan packet);
