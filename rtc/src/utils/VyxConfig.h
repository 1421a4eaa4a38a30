#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <string>

namespace vyx {

/// The room client's tunables: nineteen keys with built-in values, over which a file of "key=value" lines is laid.
/// Unlike an INI file it has no sections, and nothing is trimmed. Any thread may use it.
class VyxConfig {
public:
    static constexpr const char* FileName = "vyx_config.ini";

    VyxConfig();

    /// False when the file can't be read. With `createIfMissing` the present values are saved there instead.
    bool GetConfigFromFile(const std::string& path = FileName, bool createIfMissing = false);
    /// Writes every key below its comment.
    bool SaveConfigToFile(const std::string& path = FileName) const;

    /// As it stood in the file, with its line end. Nothing for an unknown key.
    std::optional<std::string> GetConfigValue(const std::string& key) const;
    /// A value without digits is 0.
    std::optional<int> GetConfigIntValue(const std::string& key) const;

private:
    void readLine(std::string_view line);

    mutable std::mutex _mutex;
    std::map<std::string, std::string> _values;
};

} // namespace vyx
