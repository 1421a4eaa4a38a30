#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vyx {

/// The room client's tunables, with their built-in values. A file of "key=value" lines is laid over them; unlike an INI
/// file it has no sections, and nothing is trimmed. Where nothing else is said, times are in milliseconds.
struct VyxConfig {
    static constexpr const char* FileName = "vyx_config.ini";

    /// False when the file can't be read. With `createIfMissing` the present values are saved there instead.
    bool GetConfigFromFile(const std::string& path = FileName, bool createIfMissing = false);
    /// Writes every key below its comment.
    bool SaveConfigToFile(const std::string& path = FileName) const;

    bool nackHistory = true;
    bool nackRequests = true;
    uint32_t nackHistoryTime = 400;
    uint32_t nackHighRttThreshold = 800;

    bool bitrateControl = true;
    /// In kbit/s; negative ones are not set. The two of the server are only kept in the file.
    int fixedUpload = -1;
    int fixedDownload = -1;
    int serverMaxUpload = -1;
    int serverMaxDownload = -1;

    bool detectsUpload = true;
    uint32_t smallDetectInterval = 30'000;
    uint32_t largeDetectInterval = 90'000;
    uint32_t detectClosePercent = 90;
    uint32_t detectMaxTime = 30'000;
    uint32_t firstDetectTime = 30'000;
    /// In bit/s.
    uint32_t firstDetectMaxBitrate = 1'200'000;

    bool audioFec = true;
    bool videoFec = true;
    int videoQuality = 0;

private:
    void readLine(std::string_view line);
};

} // namespace vyx
