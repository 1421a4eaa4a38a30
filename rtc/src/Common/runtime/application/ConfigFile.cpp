#include "rtc/src/Common/runtime/application/ConfigFile.h"

#include "Common/Log.h"
#include "Common/Util.h"

#include <fstream>
#include <sstream>

namespace Common {
namespace {

String trimmed(String text) {
    text.trim();
    return text;
}

StrStrMap parse(const String& text) {
    StrStrMap values;
    for (int start = 0, end = 0; start < text.size(); start = end + 1) {
        end = text.findFirstOf("\r\n", start, -1);
        if (end < 0)
            end = text.size();
        const String line = text.substr(start, end - start);
        const int equals = line.find('=', 0);
        const String key = equals > 0 ? trimmed(line.substr(0, equals)) : String();
        if (!key.empty() && !key.view().starts_with('#'))
            values[key] = trimmed(line.substr(equals + 1, -1));
    }
    return values;
}

} // namespace

std::optional<String> readWholeFile(const String& path) {
    std::ifstream file(path.str(), std::ios::binary);
    if (!file)
        return std::nullopt;
    std::ostringstream bytes;
    bytes << file.rdbuf();
    return String(bytes.str());
}

std::optional<StrStrMap> ConfigFile::readIfChanged() {
    if (_path.empty())
        return std::nullopt;

    const auto before = std::pair(_size, _changed);
    if (getFileInfo(_path, _size, _changed)) {
        if (std::pair(_size, _changed) == before)
            return std::nullopt;
        log(LogInfo, "Common", "ApplicationI::loadConfig from:" + _path);
        if (const std::optional<String> text = readWholeFile(_path))
            return parse(*text);
    }
    log(LogError, "Common", "ApplicationI::loadConfig open failed:" + _path);
    return std::nullopt;
}

} // namespace Common
