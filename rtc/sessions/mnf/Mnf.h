#pragma once

#include "rtc/sessions/mnf/Session.h"

// The media negotiation of calls. Call it on the main thread. An int is ZOS_OK or ZOS_FAILED.
//
// For each offer: Mnf_MseAddStrm and Mnf_MseOpenStrm for a medium that is new, Mnf_MseSetStrmId once its engine stream
// is open, then Mnf_MseReadSdp, Mnf_MseNego and Mnf_MseFillSdp; when the call is accepted, Mnf_MseApply with both
// kinds.

using MNF_MSE = rtc::mnf::Session;
using MNF_MSE_PARM = rtc::mnf::SessionParameters;
using MNF_STRM_KIND = rtc::mnf::Medium;
using MNF_APPLY_KIND = rtc::mnf::ApplyKind;

inline constexpr uint32_t MNF_STRM_NONE = rtc::mnf::NoStream;

/// Makes the pools of RTP ports from the media profile's ranges. They last until the component or the framework stops.
int Mnf_CompStart();
int Mnf_CompStop();

/// Null unless the component runs. The session ends with the pointer.
std::unique_ptr<MNF_MSE> Mnf_MseCreate(MNF_MSE_PARM parameters);

/// A session has one stream of each kind at most; adding it again changes nothing. A new stream is in use.
int Mnf_MseAddStrm(MNF_MSE& session, MNF_STRM_KIND kind);
int Mnf_MseOpenStrm(MNF_MSE& session, MNF_STRM_KIND kind);
int Mnf_MseCloseStrm(MNF_MSE& session, MNF_STRM_KIND kind);
/// Whether the stream is in use or, with `accepted`, whether the peer has given it a port.
bool Mnf_MseHasStrm(const MNF_MSE& session, MNF_STRM_KIND kind, bool accepted = false);

/// Binds the stream to one of the voice or video component, and gives that our own configuration.
int Mnf_MseSetStrmId(MNF_MSE& session, MNF_STRM_KIND kind, uint32_t streamId);
uint32_t Mnf_MseGetStrmId(const MNF_MSE& session, MNF_STRM_KIND kind);
/// The name of the stream's first codec.
std::optional<std::string> Mnf_MseGetCodec(const MNF_MSE& session, MNF_STRM_KIND kind);
/// Whether both sides have agreed on the reliable UDP transport, the one feature of the session as a whole.
bool Mnf_MseSessPuOn(const MNF_MSE& session);

/// An offer with the version of the one before is ignored, and leads to no answer.
int Mnf_MseReadSdp(const rtc::sdp::Description& offer, MNF_MSE& session);
/// Fails when the offer leaves no stream in use, for want of a codec.
int Mnf_MseNego(MNF_MSE& session);
/// For an offer that has been read and is refused: what was agreed before it holds again.
int Mnf_MseReject(MNF_MSE& session);
/// The answer, once after each negotiation.
std::optional<rtc::sdp::Description> Mnf_MseFillSdp(MNF_MSE& session);
int Mnf_MseApply(MNF_MSE& session, MNF_APPLY_KIND kind);
