#include "rtc/src/utils/VyxConfig.h"

#include "rtc/src/client/base/JsonValue.h"
#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/util/Files.h"

namespace vyx {
namespace {

/// A longer line counts as several.
constexpr size_t MaxLine = 1023;

struct Default {
    const char* key;
    int value;
    const char* comment;
};

constexpr const char* FixedRateComment =
    ";negative means bitRate will change by bitRate control, otherwise use fixed bitrate, kbps";

constexpr Default Defaults[] = {
    {"nack.history.enable", 1, ";0 means disable sending packets storage for NACK, 1 means enable"},
    {"nack.request.enable", 1, ";0 means disable NACK request, 1 means enable"},
    {"nack.history.time", 400, ";NACK will not be sent when the packet received time is nack_history_time ms before"},
    {"nack.high.rtt.threshold", 800, ";NACK will not be sent when the RTT is large than nack_high_rtt_threshold ms"},
    {"bitrate.control.enable", 1, ";0 means disable bitRate control, 1 means enable"},
    {"bitrate.client.fixed.upload", -1, FixedRateComment},
    {"bitrate.client.fixed.download", -1, FixedRateComment},
    {"bitrate.server.actor.max.upload", -1,
     ";the actor's upload bitrate can not larger than this value only if it's negative, kbps"},
    {"bitrate.server.actor.max.download", -1,
     ";the actor's download bitrate can not larger than this value only if it's negative, kbps"},
    {"upbandwidth.detect.enable", 1, ";0 means disable send bandwidth detection, 1 means enable"},
    {"upbandwidth.small.detect.interval", 30000, ";the interval between two detection when TMMBR is dropped"},
    {"upbandwidth.large.detect.interval", 90000, ";the interval between two detection when TMMBR is not dropped"},
    {"upbandwidth.detect.close.threshold", 90,
     ";send redundant packets to percent UPBANDWIDTH_DETECT_CLOSE_THRESHOLD of the TMMBR"},
    {"upbandwidth.detect.max.time", 30000, ";one detection largest continue time"},
    {"upbandwidth.first.detect.interval", 30000, ";first detection largest continue time"},
    {"upbandwidth.first.detect.max.bitrate", 1200000, ";the smallest bitRate threshold of first detection"},
    {"fec.audio.enable", 1, ";0 means disable audio's FEC protection, 1 means enable"},
    {"fec.video.enable", 1, ";0 means disable video's FEC protection for T0, 1 means enable"},
    {"profile.video.quality.layer", 0,
     ";video quality, 0 means JuniorVideoProfile, 1 means MiddleVideoProfile, 2 means HighVideoProfile"},
};

const char* commentOf(const std::string& key) {
    for (const Default& entry : Defaults)
        if (key == entry.key)
            return entry.comment;
    return "";
}

} // namespace

VyxConfig::VyxConfig() {
    for (const Default& entry : Defaults)
        _values[entry.key] = std::to_string(entry.value);
}

bool VyxConfig::GetConfigFromFile(const std::string& path, bool createIfMissing) {
    const std::optional<std::string> content = Zos_FileLoad(path);
    if (!content)
        return createIfMissing && SaveConfigToFile(path);
    log(LogDetail, "[GetConfigFromFile]filename=%s", path.c_str());
    for (std::string_view rest = *content; !rest.empty();) {
        const std::string_view line = rest.substr(0, std::min(rest.find('\n'), MaxLine - 1) + 1);
        readLine(line);
        rest.remove_prefix(line.size());
    }
    return true;
}

void VyxConfig::readLine(std::string_view line) {
    const size_t equals = line.find('=');
    if (line.front() == ';' || line.front() == '[' || equals == 0 || equals >= line.size() - 1)
        return;
    const std::string key(line.substr(0, equals));
    const std::string value(line.substr(equals + 1));
    log(LogDetail, "GetConfigFromFile, %s=%s", key.c_str(), value.c_str());
    const std::lock_guard lock(_mutex);
    _values[key] = value;
}

bool VyxConfig::SaveConfigToFile(const std::string& path) const {
    const std::lock_guard lock(_mutex);
    std::string content;
    for (const auto& [key, value] : _values)
        content += commentOf(key) + ("\n" + key) + "=" + value + "\n\n";
    if (Zos_FileSave(path, content) != ZOS_OK) {
        log(LogWarning, "can not open config file for wirting, filename=%s", path.c_str());
        return false;
    }
    log(LogDetail, "[SaveConfigToFile]filename=%s", path.c_str());
    for (const auto& [key, value] : _values)
        log(LogDetail, "SaveConfigToFile, %s=%s", key.c_str(), value.c_str());
    return true;
}

std::optional<std::string> VyxConfig::GetConfigValue(const std::string& key) const {
    const std::lock_guard lock(_mutex);
    if (const auto found = _values.find(key); found != _values.end())
        return found->second;
    log(LogFatal, "%s:%d GetConfigValue key=%s failed", __FILE__, __LINE__, key.c_str());
    flushLog();
    return std::nullopt;
}

std::optional<int> VyxConfig::GetConfigIntValue(const std::string& key) const {
    const std::optional<std::string> value = GetConfigValue(key);
    return value ? std::optional(int(leadingInteger(*value))) : std::nullopt;
}

} // namespace vyx
