#pragma once

#include "rtc/mvd/MvdTypes.h"

#include <optional>

// Texts of rows with 34 characters and "\r\n" each, the value from column 18. They are renewed every second while the
// stream is started. There is none for an unknown stream.

std::optional<std::string> Mvd_GetStatistics(MVD_STREAM_ID id);
std::optional<std::string> Mvd_GetSentStats(MVD_STREAM_ID id);
std::optional<std::string> Mvd_GetRecvStats(MVD_STREAM_ID id);
std::optional<std::string> Mvd_GetConfigStats(MVD_STREAM_ID id);

/// Averages over the stream's life, unless a name ends in "Now". Bit rates are in kbit/s.
struct MvdSessionReport {
    std::string codecName{};
    /// "ip:port"
    std::string remoteAddress{};
    /// Of the send codec.
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t sentBitRate = 0;
    uint32_t sentFrameRate = 0;
    uint32_t lossPerMille = 0;
    uint32_t rttMs = 0;
    uint32_t jitterMs = 0;
    uint32_t receivedBitRate = 0;
    uint32_t receivedFrameRate = 0;
    /// 1 (very bad) to 5 (very good).
    uint32_t quality = 0;
    uint32_t receivedBitRateNow = 0;
    uint32_t receivedFrameRateNow = 0;
    uint32_t sentBitRateNow = 0;
    uint32_t sentFrameRateNow = 0;
    uint32_t encodedWidth = 0;
    uint32_t encodedHeight = 0;
    uint32_t decodedWidth = 0;
    uint32_t decodedHeight = 0;
};

/// Fails, with an empty report, for a suspended stream.
int Mvd_GetSessionReport(MVD_STREAM_ID id, MvdSessionReport& report);
