#pragma once

#include "rtc/src/util/Result.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// Media sessions by id, with up to seven streams each. Any thread may call, also from inside a call-back.
//
// Call-backs run with no lock held, on the framework's threads or inside Arc_McSend, and must neither block nor make a
// synchronous call. One that is under way may still arrive after its stream or session has gone, so it should own what
// it uses.

using ARC_MC_ID = uint32_t;

inline constexpr ARC_MC_ID ARC_MC_NONE = 0;
/// Streams are told apart by a type below this.
inline constexpr uint32_t ARC_MC_STRM_TYPES = 7;
inline constexpr size_t ARC_MC_MAX_SEND = 65535;

using ARC_MC_RECV = std::function<void(ARC_MC_ID id, uint32_t type, std::span<const uint8_t> data)>;

/// The reliable UDP stream: rate-controlled, and shared by the streams of Arc_McAddStrmX. Any call-back may be empty.
struct ARC_MC_RUDP_PARMS {
    int startKbps = 0; ///< 0 means 100
    int maxKbps = 0;   ///< 0 means 2000
    /// Sending has started, or started again; what is sent before is dropped.
    std::function<void(ARC_MC_ID id, int kbps)> onSendReset{};
    std::function<void(ARC_MC_ID id, int kbps)> onWantKbps{};
    /// The peer's sender has started again.
    std::function<void(ARC_MC_ID id)> onRecvReset{};
};

/// Needs an open access session; else ARC_MC_NONE.
ARC_MC_ID Arc_McOpen();
void Arc_McClose(ARC_MC_ID id);

/// Starts connecting to the endpoint object, which is handed `param`. Does nothing, and succeeds, unless idle. Fails
/// for what is no object id, and when an earlier attempt has failed: a session connects only once. `onFailed` is called
/// when this attempt has been started and then fails, or when the servers have lost the session later and the peer
/// isn't heard over a direct path either.
int Arc_McStart(ARC_MC_ID id, std::string_view endpoint, std::string_view param, std::function<void()> onFailed = {});
/// "IDLE" (also after a failure, and for an unknown id), "CONNECTING" or "CONNECTED".
const char* Arc_McGetState(ARC_MC_ID id);

/// A stream of datagrams or, as a `file`, of bytes that arrive whole and in order. Fails for a type in use.
int Arc_McAddStrm(ARC_MC_ID id, uint32_t type, bool file, ARC_MC_RECV receive);
/// A stream of datagrams that go over the reliable UDP stream while that is enabled.
int Arc_McAddStrmX(ARC_MC_ID id, uint32_t type, ARC_MC_RECV receive);
int Arc_McRmvStrm(ARC_MC_ID id, uint32_t type);

/// The rates count from the next enabling.
int Arc_McRudpSetParms(ARC_MC_ID id, ARC_MC_RUDP_PARMS parms);
int Arc_McRudpEnable(ARC_MC_ID id, bool enable);

/// Fails unless connected, and when a file stream refuses the data. A datagram that is dropped, as is all that is sent
/// for a type without a stream, counts as sent.
int Arc_McSend(ARC_MC_ID id, uint32_t type, std::span<const uint8_t> data);

/// The host of the endpoint ("EpAddr") or of the content server ("CpAddr").
std::optional<std::string> Arc_McGetSts(ARC_MC_ID id, std::string_view name);
/// What has been recorded about the paths.
std::optional<std::string> Arc_McGetReport(ARC_MC_ID id);
