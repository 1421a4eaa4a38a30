#pragma once

// The properties that a client and the call server send each other.
namespace CallEx {

inline constexpr char SdpKey[] = "RseEx.SDP";
/// The two arguments with which the client connects its media session.
inline constexpr char EndpointKey[] = "endpoint";
inline constexpr char ContentKey[] = "content";
/// The period, in milliseconds.
inline constexpr char KeepAliveKey[] = "keepAlive";
inline constexpr char InfoKey[] = "RseEx.Info";
/// "Queued", "InProgress" or "Ring".
inline constexpr char AlertTypeKey[] = "RseEx.AlertType";
/// A call parameter, not a property: the client's own id of the call.
inline constexpr char CookieKey[] = "RseEx.Cookie";

/// A client's reason for a release is a number and a text; the server's own is "<kind>:<description>".
inline constexpr char ReasonKey[] = "RseEx.Reason";
inline constexpr char DescriptionKey[] = "RseEx.Description";
inline constexpr char ServerReasonKey[] = "reason";

// Of invitations and referrals.
/// "video" or "voice".
inline constexpr char MediaTypeKey[] = "mediaType";
inline constexpr char CallerDisplayKey[] = "callerDisplay";
inline constexpr char CalleeDisplayKey[] = "calleeDisplay";
inline constexpr char PreferredUriKey[] = "RseEx.preferedUri";
inline constexpr char UserDataKey[] = "RseEx.UserData";
inline constexpr char UserParameterPrefix[] = "userData.";
inline constexpr char ClientInfoKey[] = "userData.clientInfo";

} // namespace CallEx
