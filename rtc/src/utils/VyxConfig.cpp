#include "rtc/src/utils/VyxConfig.h"

#include "rtc/src/client/base/JsonValue.h"
#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/util/Files.h"

#include <algorithm>
#include <optional>
#include <variant>
#include <vector>

namespace vyx {
namespace {

/// A longer line counts as several.
constexpr size_t MaxLine = 1023;

struct Entry {
    const char* key;
    std::variant<bool VyxConfig::*, int VyxConfig::*, uint32_t VyxConfig::*> value;
    const char* comment;
};

constexpr const char* FixedRateComment =
    ";negative means bitRate will change by bitRate control, otherwise use fixed bitrate, kbps";

/// In the order in which they are written.
constexpr Entry Entries[] = {
    {"bitrate.client.fixed.download", &VyxConfig::fixedDownload, FixedRateComment},
    {"bitrate.client.fixed.upload", &VyxConfig::fixedUpload, FixedRateComment},
    {"bitrate.control.enable", &VyxConfig::bitrateControl, ";0 means disable bitRate control, 1 means enable"},
    {"bitrate.server.actor.max.download", &VyxConfig::serverMaxDownload,
     ";the actor's download bitrate can not larger than this value only if it's negative, kbps"},
    {"bitrate.server.actor.max.upload", &VyxConfig::serverMaxUpload,
     ";the actor's upload bitrate can not larger than this value only if it's negative, kbps"},
    {"fec.audio.enable", &VyxConfig::audioFec, ";0 means disable audio's FEC protection, 1 means enable"},
    {"fec.video.enable", &VyxConfig::videoFec, ";0 means disable video's FEC protection for T0, 1 means enable"},
    {"nack.high.rtt.threshold", &VyxConfig::nackHighRttThreshold,
     ";NACK will not be sent when the RTT is large than nack_high_rtt_threshold ms"},
    {"nack.history.enable", &VyxConfig::nackHistory,
     ";0 means disable sending packets storage for NACK, 1 means enable"},
    {"nack.history.time", &VyxConfig::nackHistoryTime,
     ";NACK will not be sent when the packet received time is nack_history_time ms before"},
    {"nack.request.enable", &VyxConfig::nackRequests, ";0 means disable NACK request, 1 means enable"},
    {"profile.video.quality.layer", &VyxConfig::videoQuality,
     ";video quality, 0 means JuniorVideoProfile, 1 means MiddleVideoProfile, 2 means HighVideoProfile"},
    {"upbandwidth.detect.close.threshold", &VyxConfig::detectClosePercent,
     ";send redundant packets to percent UPBANDWIDTH_DETECT_CLOSE_THRESHOLD of the TMMBR"},
    {"upbandwidth.detect.enable", &VyxConfig::detectsUpload,
     ";0 means disable send bandwidth detection, 1 means enable"},
    {"upbandwidth.detect.max.time", &VyxConfig::detectMaxTime, ";one detection largest continue time"},
    {"upbandwidth.first.detect.interval", &VyxConfig::firstDetectTime, ";first detection largest continue time"},
    {"upbandwidth.first.detect.max.bitrate", &VyxConfig::firstDetectMaxBitrate,
     ";the smallest bitRate threshold of first detection"},
    {"upbandwidth.large.detect.interval", &VyxConfig::largeDetectInterval,
     ";the interval between two detection when TMMBR is not dropped"},
    {"upbandwidth.small.detect.interval", &VyxConfig::smallDetectInterval,
     ";the interval between two detection when TMMBR is dropped"},
};

} // namespace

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
    const auto entry = std::ranges::find(Entries, key, &Entry::key);
    if (entry != std::end(Entries))
        std::visit([&](auto member) { this->*member = int(leadingInteger(value)); }, entry->value);
}

bool VyxConfig::SaveConfigToFile(const std::string& path) const {
    std::string content;
    std::vector<std::string> lines;
    for (const Entry& entry : Entries) {
        const auto text = [this](auto member) { return std::to_string(this->*member); };
        lines.push_back(std::string(entry.key) + "=" + std::visit(text, entry.value));
        content += entry.comment + ("\n" + lines.back()) + "\n\n";
    }
    if (Zos_FileSave(path, content) != ZOS_OK) {
        log(LogWarning, "can not open config file for wirting, filename=%s", path.c_str());
        return false;
    }
    log(LogDetail, "[SaveConfigToFile]filename=%s", path.c_str());
    for (const std::string& line : lines)
        log(LogDetail, "SaveConfigToFile, %s", line.c_str());
    return true;
}

} // namespace vyx
