#pragma once

#include "rtc/src/utils/VyxConfig.h"

#include <array>
#include <cstdint>

namespace vyx {

inline constexpr int MaxSpatialLayers = 4;
inline constexpr int MaxTemporalLevel = 15;

/// The numbers are the types of their packets.
enum class VideoKind { Camera = 2, Screen = 3 };

struct AudioProfile {
    std::string codec = "opus";
    uint8_t payloadType = 116;
    bool fec = true;
    uint8_t redPayloadType = 114;
    bool srtp = false;
    uint32_t packetTimeMs = 60;
    uint32_t kbps = 16;
};

struct VideoProfile {
    std::string codec = "H264-SVC";
    uint8_t payloadType = 125;
    bool fec = true;
    uint8_t fecPayloadType = 123;
    uint8_t redPayloadType = 124;
    bool srtp = false;
};

struct SpatialLayer {
    uint32_t width = 0;
    uint32_t height = 0;
    float frameRate = 0;
    /// Rates are in bit/s.
    uint32_t bitrate = 0;
    /// Position l - 1 has the rate at which the temporal levels 1 to l are sent.
    std::array<uint32_t, MaxTemporalLevel> levelRates{};

    bool hasSize() const { return width > 0 && height > 0; }
};

struct VideoLayersProfile {
    uint8_t temporalLayers = 4;
    /// From 1 to 4.
    uint8_t spatialLayers = 1;
    uint32_t totalBitrate = 0;
    std::array<SpatialLayer, MaxSpatialLayers> layers{};

    /// `level` counts from 1, and a higher one than 15 is 15.
    uint32_t rate(int spatial, int level) const {
        return layers[spatial].levelRates[std::min(level, MaxTemporalLevel) - 1];
    }
};

/// The picture of a push or a recording.
struct DeliverLayersProfile {
    uint32_t width = 0;
    uint32_t height = 0;
    float frameRate = 0;
    uint32_t kbps = 0;
};

/// The codecs and layers with which a room opens its streams. They begin as built in and as the configuration file
/// says; the server's join reply may replace them. It has no lock.
class MediaProfile {
public:
    static constexpr const char* MediaVersion = "0.4";

    MediaProfile();

    /// Lays the file over the configuration, and puts everything else back to its default.
    void LoadConfig(const std::string& path, bool createIfMissing = false);
    const VyxConfig& config() const { return _config; }

    const AudioProfile& getAudioProfile() const { return _audio; }
    void setAudioProfile(const AudioProfile& profile) { _audio = profile; }
    /// In bit/s, with the packets' headers.
    uint32_t getAudioBitrate() const;

    const VideoProfile& getVideoProfile(VideoKind kind) const { return kind == VideoKind::Camera ? _camera : _screen; }
    void setVideoProfile(VideoKind kind, const VideoProfile& profile);

    /// The camera has layers for each of the grades 0 to 2; any other grade is ignored.
    void setQualityGrade(int64_t grade);
    /// For the camera these are the layers of the grade in force.
    const VideoLayersProfile& getLayersProfile(VideoKind kind) const { return _layers[layersIndex(kind)]; }
    const VideoLayersProfile& getVideoLayersProfile() const { return getLayersProfile(VideoKind::Camera); }
    const VideoLayersProfile& getScreenLayersProfile() const { return getLayersProfile(VideoKind::Screen); }
    void setVideoProfile(VideoKind kind, const VideoLayersProfile& layers) { _layers[layersIndex(kind)] = layers; }

    /// From 0 (640x360) to 3 (1920x1080); any other gives the first.
    void setDeliverLayer(int layer) { _deliverLayer = layer; }
    const DeliverLayersProfile& getDeliverLayersProfile() const;

private:
    void setDefaults();
    size_t layersIndex(VideoKind kind) const { return kind == VideoKind::Camera ? _qualityGrade : _layers.size() - 1; }

    VyxConfig _config;
    AudioProfile _audio;
    VideoProfile _camera;
    VideoProfile _screen;
    size_t _qualityGrade = 0;
    int _deliverLayer = 0;
    /// The three grades, then the screen.
    std::array<VideoLayersProfile, 4> _layers;
};

} // namespace vyx
