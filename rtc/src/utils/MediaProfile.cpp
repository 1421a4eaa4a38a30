#include "rtc/src/utils/MediaProfile.h"

#include "rtc/src/client/base/RoomLog.h"

#include <algorithm>

namespace vyx {
namespace {

constexpr int HighestGrade = 2;
constexpr int DefaultDeliverLayer = 1;
/// The twelve bytes of an RTP header, in bits, times the milliseconds of a second.
constexpr uint32_t HeaderBitMs = 96'000;

constexpr std::array<DeliverLayersProfile, 4> DeliverLayers{
    {{640, 360, 24, 400}, {848, 480, 24, 600}, {1280, 720, 24, 1200}, {1920, 1080, 24, 2000}}};

/// The last of `rates` holds for the levels that are left.
SpatialLayer layer(uint32_t width, uint32_t height, float frameRate, std::initializer_list<uint32_t> rates) {
    SpatialLayer result{width, height, frameRate, *std::prev(rates.end())};
    result.levelRates.fill(result.bitrate);
    std::copy(rates.begin(), rates.end(), result.levelRates.begin());
    return result;
}

VideoLayersProfile profileOf(std::initializer_list<SpatialLayer> layers) {
    VideoLayersProfile profile{.spatialLayers = uint8_t(layers.size())};
    std::copy(layers.begin(), layers.end(), profile.layers.begin());
    for (const SpatialLayer& each : layers)
        profile.totalBitrate += each.bitrate;
    return profile;
}

VideoLayersProfile JuniorVideoProfile() {
    return profileOf({
        layer(160, 90, 15, {20160, 25920, 32240, 36720, 41600, 44960, 48400}),
        layer(320, 180, 15, {62560, 82640, 101280, 111360, 121360, 131840, 144160}),
        layer(640, 360, 30,
              {187360, 240800, 286880, 315280, 347200, 378160, 415120, 443040, 463520, 489920, 511680, 540320, 560000,
               586320, 607440}),
    });
}

VideoLayersProfile MiddleVideoProfile() {
    return profileOf({
        layer(160, 90, 15, {39200, 52400, 65200, 71600, 80800, 89400, 95400}),
        layer(320, 180, 15, {89600, 112800, 135400, 153600, 169400, 184600, 201400}),
        layer(640, 360, 30,
              {144600, 178000, 215000, 254800, 287800, 325200, 353600, 386800, 399000, 430400, 446800, 463800, 488800,
               517800, 536200}),
        layer(1280, 720, 30,
              {297200, 389600, 461000, 553000, 624200, 691200, 753600, 794800, 866200, 916200, 959400, 1023400, 1060000,
               1088600, 1167000}),
    });
}

VideoLayersProfile HighVideoProfile() {
    return MiddleVideoProfile();
}

VideoLayersProfile ScreenProfile() {
    return profileOf({
        layer(
            160, 90, 10,
            {10000, 11250, 12500, 13750, 15000, 16250, 17500, 18750, 20000, 21250, 22500, 23750, 25000, 26250, 27500}),
        layer(1920, 1082, 10,
              {50000, 103500, 132000, 160500, 189000, 217500, 246000, 274500, 313000, 341500, 370000, 398500, 426000,
               454500, 472500}),
    });
}

} // namespace

MediaProfile::MediaProfile() {
    setDefaults();
}

void MediaProfile::LoadConfig(const std::string& path, bool createIfMissing) {
    _config.GetConfigFromFile(path, createIfMissing);
    setDefaults();
}

void MediaProfile::setDefaults() {
    _audio = {.fec = _config.audioFec};
    _camera = {.fec = _config.videoFec};
    _screen = {.fec = false};
    _qualityGrade = 0;
    setQualityGrade(_config.videoQuality);
    _layers = {JuniorVideoProfile(), MiddleVideoProfile(), HighVideoProfile(), ScreenProfile()};
    _deliverLayer = DefaultDeliverLayer;
}

uint32_t MediaProfile::getAudioBitrate() const {
    return _audio.kbps * 1000 + (_audio.packetTimeMs == 0 ? 0 : HeaderBitMs / _audio.packetTimeMs);
}

void MediaProfile::setVideoProfile(VideoKind kind, const VideoProfile& profile) {
    (kind == VideoKind::Camera ? _camera : _screen) = profile;
}

void MediaProfile::setQualityGrade(int64_t grade) {
    if (grade >= 0 && grade <= HighestGrade)
        _qualityGrade = grade;
}

const DeliverLayersProfile& MediaProfile::getDeliverLayersProfile() const {
    if (size_t(_deliverLayer) < DeliverLayers.size())
        return DeliverLayers[_deliverLayer];
    log(LogWarning, "[MediaProfile::getDeliverLayersProfile] unknow layer type, return junior layer profile type");
    return DeliverLayers[0];
}

} // namespace vyx
