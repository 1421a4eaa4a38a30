#pragma once

#include "rtc/mvc/MvcTypes.h"

#include <optional>

// Texts of rows with 34 characters and "\r\n" each, the value from column 18. They are renewed every two seconds while
// the stream has a channel. There is none for an unknown stream.

/// All 50 rows.
std::optional<std::string> Mvc_GetStatistics(MVC_STREAM_ID id);
/// The rows "  Packets:" and "  BitRate:" of one direction.
std::optional<std::string> Mvc_GetSentStats(MVC_STREAM_ID id);
std::optional<std::string> Mvc_GetRecvStats(MVC_STREAM_ID id);
/// The rows from "  Codec:" on.
std::optional<std::string> Mvc_GetConfigStats(MVC_STREAM_ID id);

/// Averages over the stream's life, unless a name ends in "Now". Bit rates are in kbit/s, with the packets' headers.
struct MvcSessionReport {
    std::string codecName{};
    /// "ip:port"
    std::string remoteAddress{};
    uint32_t sentBitRate = 0;
    uint32_t packetTime = 0;
    uint32_t lossPerMille = 0;
    uint32_t rttMs = 0;
    uint32_t jitterMs = 0;
    /// 1 (very bad) to 5 (very good).
    uint32_t quality = 0;
    uint32_t receivedBitRateNow = 0;
    uint32_t sentBitRateNow = 0;

    bool operator==(const MvcSessionReport&) const = default;
};

/// The report of a suspended stream is empty.
int Mvc_GetSessionReport(MVC_STREAM_ID id, MvcSessionReport& report);
