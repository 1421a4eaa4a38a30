#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What the media profile knows. The values that are given here are its fixed defaults; the others come from the media
// configuration and from the engines. Bit rates are in bit/s and times in ms.
namespace rtc {

inline constexpr char DefaultDevice[] = "Default";

struct PortRange {
    uint16_t min = 0;
    uint16_t max = 0;
};

struct CodecSlot {
    bool on = false;
    /// As the engine has it; empty for a codec that it has never had.
    std::string name{};
    uint32_t payload = 0;
    uint32_t bitrate = 0;
    uint32_t samplingRate = 0;
};

/// With the parameters of every codec; only its own count.
struct VoiceCodecSlot : CodecSlot {
    /// Of G.729.
    bool annexB = false;

    // Of the two AMR codecs. The set has a bit for each mode.
    uint32_t modeSet = 0xFF;
    bool octetAligned = false;
    uint32_t modeChangePeriod = 0;
    uint32_t modeChangeCapability = 0;

    // Of Opus.
    uint32_t maxPlaybackRate = 32000;
    uint32_t maxCaptureRate = 32000;
};

struct H264Slot : CodecSlot {
    uint8_t profile = 100;
    uint8_t constraint = 128;
    uint8_t level = 0;
};

/// A stage of audio processing. Only gain control has a target, in -dBov.
struct AudioStage {
    bool on = false;
    uint8_t mode = 0;
    uint8_t target = 0;
};

struct VoiceSettings {
    PortRange ports{37000, 37999};
    uint32_t jitterBufferDelay = 100;
    uint32_t jitterBufferMaxSize = 100;
    uint32_t packetTime = 60;
    uint32_t maxPacketTime = 400;
    uint32_t rtpBreakTime = 300;
    uint32_t speakerVolume = 0;
    bool nack = false;
    bool rtcpMux = false;
    bool red = false;
    AudioStage aec, vad, anr, receiveAnr, agc, receiveAgc;
    std::string inputDevice = DefaultDevice;
    std::string outputDevice = DefaultDevice;
    uint32_t dtmfPayload = 101;

    /// Every codec that a call can name, whether the engine has it or not, in the order of the file.
    std::vector<std::pair<std::string, VoiceCodecSlot>> codecs{{"PCMU", {}}, {"PCMA", {}}, {"GSM", {}},    {"G729", {}},
                                                               {"iLBC", {}}, {"AMR", {}},  {"AMR-WB", {}}, {"G722", {}},
                                                               {"iSAC", {}}, {"opus", {}}};
    CodecSlot redSlot;
    /// The codecs that the engine has, in its order.
    std::vector<std::string> codecNames;
};

/// An element of the RTP header extension.
struct HeaderExtensionUse {
    bool send = true;
    bool receive = true;
    uint32_t id = 0;
};

struct RateControlSettings {
    bool on = false;
    uint8_t mode = 0;
    uint32_t fixedBitrate = 0;
    uint32_t maxBitrate = 0;
    uint32_t minBitrate = 0;
    uint32_t maxFrameRate = 0;
    uint32_t minFrameRate = 0;
    bool resolutionControl = false;
    bool frameRateControl = false;
    bool cpuControl = false;
    uint32_t cpuTarget = 0;
};

struct VideoSettings {
    PortRange ports{38000, 38999};
    bool useFir = false;
    bool firByInfo = false;
    bool vp8Rpsi = false;
    bool smallNalu = false;
    uint32_t keyFrameInterval = 0;
    bool freezeOnLoss = false;
    bool symmetricalNegotiation = false;
    bool useRedFec = false;
    bool bandwidthEffective = false;
    uint32_t bandwidthDown = 0;
    uint32_t bandwidthUp = 0;
    HeaderExtensionUse orientation{.id = 1};
    HeaderExtensionUse pictureId{.id = 2};
    uint32_t bitrate = 0;
    uint32_t frameRate = 0;
    uint32_t width = 0;
    uint32_t height = 0;
    bool nack = false;
    bool tmmbr = false;
    bool rtcpMux = false;
    uint32_t nackLowRtt = 0;
    uint32_t nackHighRtt = 800;
    RateControlSettings rateControl;
    std::string captureDevice = DefaultDevice;
    std::string captureDeviceId;

    CodecSlot h263, vp8, fecSlot, redSlot;
    H264Slot h264;
    /// Not kept in the file.
    H264Slot h264Svc;
    /// The codecs that the engine has, in its order.
    std::vector<std::string> codecNames;
};

struct BitrateRange {
    uint32_t min = 0;
    uint32_t max = 0;
    uint32_t start = 0;
};

struct MediaSettings {
    uint32_t mtu = 1400;
    bool reliableUdp = false;
    bool managesDevices = true;
    /// Whether the voice component answered when the defaults were made.
    bool voiceBorn = false;
    VoiceSettings voice;
    VideoSettings video;

    BitrateRange lan{30'000, 3'000'000, 200'000};
    BitrateRange wifi{30'000, 1'000'000, 50'000};
    BitrateRange mobile{30'000, 300'000, 30'000};

    struct {
        uint32_t cryptoType = 1;
        bool authenticatesRtp = true;
        bool encryptsRtp = false;
        bool encryptsRtcp = false;
    } srtp;

    /// The last four are the preferences of the kinds of candidate.
    struct {
        uint32_t nomination = 0;
        uint8_t host = 126;
        uint8_t serverReflexive = 100;
        uint8_t peerReflexive = 110;
        uint8_t relay = 0;
    } ice;
};

} // namespace rtc
