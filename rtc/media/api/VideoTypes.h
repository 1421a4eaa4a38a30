#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>

// The records and numbers of the video engine's interfaces.
namespace qivmme {

/// What ViEBase::LastError gives after a call has failed.
enum ViEError : int {
    ViENoError = 0,
    ViENoThread = 12001, ///< the system had none for it
    ViEInvalidChannel = 12002,
    ViEInvalidArgument = 12003,
    ViENoVoiceEngine = 12004,
    ViEAlreadySending = 12006,
    ViEAlreadyReceiving = 12009,
    ViEInvalidCodec = 12101,
    ViEInvalidRenderId = 12200,
    ViERendererExists = 12201,
    ViECaptureAlreadyConnected = 12300,
    ViEInvalidCaptureId = 12301,
    ViECaptureAlreadyStarted = 12305,
    ViECaptureAlreadyAllocated = 12306,
    ViEInvalidFileId = 12400,
    ViEInvalidFile = 12401,
    ViEAlreadyRecording = 12402,
    ViENoPicture = 12403,
    ViENetworkError = 12500,
    ViERtcpDisabled = 12600,
    ViENoStatistics = 12601,
    ViEColorEnhancementAlreadyOn = 12804,
    ViEColorEnhancementAlreadyOff = 12805,
};

/// Channels and capture ids count from 1 and never fall into the range of the media files' ids.
constexpr int FirstFileId = 8192;
constexpr int LastFileId = 8223;

/// The longest name of a capture source or of a render target, in bytes.
constexpr size_t MaxVideoNameLength = 511;

constexpr size_t MaxSpatialLayers = 4;
/// For ViECodec::SetEncoderSendLevel: every spatial layer at its full frame rate.
constexpr uint32_t AllSendLevels = 0xFFFFFFFF;

enum class VideoCodecType { H263 = 0, H264 = 1, H264Svc = 2, Vp8 = 3, I420 = 4, Red = 5, Ulpfec = 6, None = 7 };

struct SpatialLayer {
    int width = 0;
    int height = 0;
    float frameRate = 0;
    uint32_t bitrateBps = 0;

    bool operator==(const SpatialLayer&) const = default;
};

struct H264Settings {
    int profile = 0; ///< 0 baseline, 1 main, 2 extended, 3 high: what the peer can decode
    int level = 8;   ///< 0 to 15 for the levels 1, 1b, 1.1 ... 5.1
    bool singleNalUnits = false;
    bool concealment = false;
    bool rpsi = false;

    bool operator==(const H264Settings&) const = default;
};

struct Vp8Settings {
    /// Asks for key frames by picture loss indications too, beside the method that is set.
    bool pictureLossIndication = false;
    /// Acknowledges the received frames that their sender may go back to after a loss.
    bool rpsi = false;
    bool concealment = false;

    bool operator==(const Vp8Settings&) const = default;
};

struct SvcSettings {
    bool frameRateControl = false;
    bool concealment = false;
    bool rpsi = false;
    int spatialLayers = 1;
    int streams = 1;
    int temporalLayers = 1;
    /// 2, 3 and 4 compose the connected sources into one picture: the main one alone, above a strip of the others, or
    /// with one other in its corner.
    int layoutMode = 0;
    /// From the smallest up; read only when there are two or more.
    std::array<SpatialLayer, MaxSpatialLayers> layers{};

    bool operator==(const SvcSettings&) const = default;
};

struct VideoCodec {
    VideoCodecType type = VideoCodecType::None;
    std::string name;
    int payloadType = 0;
    int width = 0;
    int height = 0;
    uint32_t startBitrate = 0; ///< kbit/s, as are the next two
    uint32_t maxBitrate = 0;
    uint32_t minBitrate = 0;
    int maxFrameRate = 0;
    H264Settings h264{};
    SvcSettings svc{};
    Vp8Settings vp8{};
    /// The engine only keeps it.
    bool recordingFlag = false;

    bool operator==(const VideoCodec&) const = default;
};

enum class RawVideoType { I420 = 0, Yv12 = 1, Yuy2 = 2, Rgb24 = 6, Unknown = 99 };

struct CaptureCapability {
    int width = 0;
    int height = 0;
    int maxFrameRate = 0;
    RawVideoType rawType = RawVideoType::I420;
    VideoCodecType codecType = VideoCodecType::None;
    bool external = false;
};

/// The part of a capture's picture that is used: its top left corner and its side, as shares of the whole.
struct Clipping {
    float x = 0;
    float y = 0;
    float scale = 1;

    bool operator==(const Clipping&) const = default;
};

/// How one direction of a channel is doing.
struct VideoRtcpStatistics {
    uint16_t fractionLost = 0; ///< of 256
    uint32_t cumulativeLost = 0;
    uint32_t lossPercent = 0;
    uint32_t extendedHighestSequence = 0;
    uint32_t jitter = 0; ///< in 90 kHz units
    int rttMs = -1;      ///< below 0: unknown
};

/// Bytes are counted without the RTP header.
struct VideoDataCounters {
    uint64_t bytesSent = 0;
    uint32_t packetsSent = 0;
    uint64_t bytesReceived = 0;
    uint32_t packetsReceived = 0;
};

/// The info word that comes with each RTP packet, by which a room's server forwards it.
struct LayerInfo {
    int spatialLayer = 0;
    int highestSpatialLayer = 0; ///< of those being sent
    bool switchingPoint = false; ///< the packet belongs to a key frame
    int temporalLevel = 1;       ///< 1 to 15; a level is about 2 frames a second

    constexpr uint32_t word() const {
        return static_cast<uint32_t>(spatialLayer << 2 | highestSpatialLayer << 4 | switchingPoint << 6 |
                                     temporalLevel << 8);
    }
    static constexpr LayerInfo fromWord(uint32_t word) {
        const int bits = static_cast<int>(word & 0xFFF);
        return {bits >> 2 & 3, bits >> 4 & 3, (bits & 0x40) != 0, bits >> 8};
    }
};

} // namespace qivmme
