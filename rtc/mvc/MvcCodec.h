#pragma once

#include "rtc/mvc/MvcTypes.h"

/// A codec's settings on one stream.
struct MvcCdcCfg {
    uint32_t payloadType = 0;
    std::string name{};
    uint32_t clockRate = 0; ///< Hz
    uint32_t bitsPerSample = 0;
    uint32_t channels = 0;
    uint32_t packetTime = 0; ///< ms
    uint32_t bitRate = 0;    ///< bit/s
    uint32_t reserved = 0;

    bool operator==(const MvcCdcCfg&) const = default;
};

/// The ids that codec names stand for. Those without a name here are in the table MME_AUDIO_CODECS.
enum MVC_ENCODING : uint8_t {
    MVC_ENCODING_PCMU = 0,
    MVC_ENCODING_G723 = 2,
    MVC_ENCODING_PCMA = 3,
    MVC_ENCODING_G722 = 4,
    MVC_ENCODING_AAC = 5,
    MVC_ENCODING_G7221 = 6,
    MVC_ENCODING_CN = 12,
    MVC_ENCODING_G729 = 13,
    MVC_ENCODING_ILBC = 16,
    MVC_ENCODING_TELEPHONE_EVENT = 17,
    MVC_ENCODING_AMR = 20,
    MVC_ENCODING_AMR_WB = 21,
    MVC_ENCODING_ISAC = 28,
    MVC_ENCODING_OPUS = 29,
    MVC_ENCODING_RED = 32,
    MVC_ENCODING_UNKNOWN = 255,
};

MVC_ENCODING GetCdcEncoding(std::string_view name);

/// The records that every new stream starts with.
int Mvc_GetSuptCdc(std::vector<MvcCdcCfg>& codecs);
int Mvc_GetCdc(MVC_STREAM_ID id, const std::string& name, MvcCdcCfg& codec);
int Mvc_GetSendCdc(MVC_STREAM_ID id, MvcCdcCfg& codec);
/// Rounds the packet time and bit rate in `codec` to what the codec can do, and replaces the stream's record of that
/// name; a codec that had its payload type gets the old one in exchange. What is sent changes with the next
/// Mvc_SetSendPayload.
int Mvc_SetCdc(MVC_STREAM_ID id, MvcCdcCfg& codec);
/// Chooses the send codec, also while the stream sends.
int Mvc_SetSendPayload(MVC_STREAM_ID id, uint32_t payloadType);

// These five count from the next Mvc_SetSendPayload.

/// "AMR" and "AMR-WB": 1 is octet-aligned, as they are until set. "opus": 1 is hybrid, 0 SILK only.
int Mvc_SetCdcParm(MVC_STREAM_ID id, const std::string& name, uint32_t value);
/// Adaptive rate (ARS).
int Mvc_ArsEnable(MVC_STREAM_ID id, bool enable);
/// Its range in bit/s. This sets the mode 0.
int Mvc_ArsSetParm(MVC_STREAM_ID id, uint32_t low, uint32_t high);
/// The modes 1 to 5 stand for fixed ranges of AMR and opus; 3 until set.
int Mvc_ArsSetParmX(MVC_STREAM_ID id, uint32_t mode);
/// The payload types that RED may carry, the preferred one first; at most 15 count.
int Mvc_RedSetParm(MVC_STREAM_ID id, std::vector<uint8_t> payloadTypes);

/// Redundant audio. A negative payload type keeps the one given before. G.711 and G.722 go without.
int Mvc_RedEnable(MVC_STREAM_ID id, bool enable, int payloadType);
/// The codec's own forward error correction. Refused while the stream is suspended.
int Mvc_FecEnable(MVC_STREAM_ID id, bool enable);
int Mvc_TptEnableNack(MVC_STREAM_ID id, bool enable);
