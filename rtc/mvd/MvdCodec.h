#pragma once

#include "rtc/mvd/MvdTypes.h"

#include <array>
#include <string_view>

/// A spatial layer of "H264-SVC". Layer 0 is the smallest.
struct MvdSvcLayer {
    uint32_t width = 0;
    uint32_t height = 0;
    float frameRate = 0;
    uint32_t bitRate = 0; ///< bit/s

    bool operator==(const MvdSvcLayer&) const = default;
};

/// A codec's settings on one stream.
struct MvdCdcCfg {
    uint32_t iPayload = 0;
    std::string pcName{};
    /// The start rate in bit/s. 0 asks for the rate that the last closed stream had reached.
    uint32_t iBitRate = 0;
    uint32_t iFrameRate = 0;
    int32_t iXRes = 0;
    int32_t iYRes = 0;

    // "H264" only
    uint8_t profileIdc = 0;
    uint8_t levelIdc = 0;
    /// Follows Mvd_TptEnableSmallNalu.
    bool smallNalu = false;

    // "H264-SVC" only
    /// 2 to 4 compose the relayed streams into one picture: the main one alone, with a strip of the others below it,
    /// or with the first other one inset. Without a main one they make a grid.
    uint32_t svcMode = 0;
    /// At most 4 of each.
    uint8_t temporalLayers = 0;
    uint8_t spatialLayers = 0;
    std::array<MvdSvcLayer, 4> layers{};

    bool operator==(const MvdCdcCfg&) const = default;
};

/// The range within which adaptive rate (ARS) moves.
struct MvdArsParm {
    uint32_t bitRateLow = 10'000; ///< bit/s
    uint32_t bitRateHigh = 2'000'000;
    uint32_t frameRateLow = 1;
    uint32_t frameRateHigh = 30;

    bool operator==(const MvdArsParm&) const = default;
};

/// The records that every new stream starts with.
int Mvd_GetSuptCdc(std::vector<MvdCdcCfg>& codecs);
int Mvd_GetCdc(MVD_STREAM_ID id, std::string_view name, MvdCdcCfg& codec);
/// Replaces the stream's record of that name; a codec that had its payload type gets the old one in exchange. What is
/// sent changes with the next Mvd_SetSendPayload.
int Mvd_SetCdc(MVD_STREAM_ID id, const MvdCdcCfg& codec);
/// Chooses the send codec. Refused while the stream is started.
int Mvd_SetSendPayload(MVD_STREAM_ID id, uint32_t payloadType);

/// `levels` has a byte for each spatial layer, layer 0 in the lowest: 0 doesn't send the layer, 1 to 15 is the highest
/// temporal level to send. Stream 0 means the first open stream.
int Mvd_SetEncoderSendLevel(MVD_STREAM_ID id, bool keyFrame, uint32_t levels);

/// Counts from the next Mvd_SetSendPayload.
int Mvd_ArsSetEnable(MVD_STREAM_ID id, bool enable);
int Mvd_ArsGetParm(MVD_STREAM_ID id, MvdArsParm& range);
/// A bit rate below 10000 is raised to that.
int Mvd_ArsSetParm(MVD_STREAM_ID id, uint32_t bitRateLow, uint32_t bitRateHigh, uint32_t frameRateLow,
                   uint32_t frameRateHigh);
/// Whether the picture's size, and its frame rate, may follow the bit rate.
int Mvd_ArsEnableResize(MVD_STREAM_ID id, bool enable);
int Mvd_ArsEnableFrCtrl(MVD_STREAM_ID id, bool enable);
int Mvd_ArsEnableCpuCtrl(MVD_STREAM_ID id, bool enable);
int Mvd_ArsSetCpuCtrlTgt(MVD_STREAM_ID id, uint32_t percent);
/// The bandwidth-efficient mode spends no more than the picture needs. Refused while the stream is started.
int Mvd_ArsEnableBem(MVD_STREAM_ID id, bool enable);

int Mvd_EnhanceColor(MVD_STREAM_ID id, bool enable);
int Mvd_EnhanceBrightness(MVD_STREAM_ID id, bool enable);
int Mvd_EnhanceContrast(MVD_STREAM_ID id, bool enable);
/// Fits the encoded size to `ratio` (width / height); 0 means the codec's aspect, a negative ratio the source's.
int Mvd_EnableAdaptiveAspect(MVD_STREAM_ID id, bool enable, float ratio);
/// Counts from the next Mvd_SetSendPayload, and is refused while the stream is started.
int Mvd_ConcealError(MVD_STREAM_ID id, bool enable);
