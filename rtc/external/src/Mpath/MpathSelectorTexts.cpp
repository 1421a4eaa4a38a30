// A selector's settings, statistics and status text.
#include "Common/Time.h"
#include "Common/Util.h"
#include "rtc/external/src/Mpath/MpathSelector.h"

using namespace Common;

namespace Mpath {
namespace {

constexpr unsigned RecentDataMs = 2000;

struct PathName {
    int path;
    std::string_view rest;
};

/// Takes "Mpath.Path2.Score" apart.
std::optional<PathName> parsePathName(std::string_view name) {
    constexpr std::string_view Prefix = "Mpath.Path";
    if (!name.starts_with(Prefix))
        return std::nullopt;
    name.remove_prefix(Prefix.size());
    if (name.size() < 2 || name[0] < '0' || name[0] >= '0' + PathCount || name[1] != '.')
        return std::nullopt;
    return PathName{name[0] - '0', name.substr(2)};
}

} // namespace

bool* MpathSelector::flagNamed(std::string_view name) {
    if (name == "Mpath.SmoothSwitch")
        return &_smooth;
    if (name == "Mpath.FreezeSwitch")
        return &_frozen;
    const auto parsed = parsePathName(name);
    return parsed && parsed->rest == "Mute" ? &_muted[parsed->path] : nullptr;
}

bool MpathSelector::setConfig(const String& name, const String& value) {
    const std::lock_guard lock(_mutex);
    bool* flag = flagNamed(name.view());
    if (!flag)
        return false;
    *flag = value == "1" || value == "true";
    return *flag;
}

bool MpathSelector::getConfig(const String& name, String& value) {
    const std::lock_guard lock(_mutex);
    if (const bool* flag = flagNamed(name.view()))
        value = *flag ? "1" : "0";
    else if (name == "Mpath.P2pBytes")
        value = String(_p2pBytes);
    else if (name == "Mpath.ServerBytes")
        value = String(_serverBytes);
    else
        return false;
    return true;
}

bool MpathSelector::getStatistic(const String& name, String& value) {
    const std::lock_guard lock(_mutex);
    if (name == "Mpath.RecordedStatus") {
        record(NoPath, getCurTicks());
        value = _record.text();
        return true;
    }
    const auto figure = figureNamed(name.view());
    if (figure)
        value = String(*figure);
    return figure.has_value();
}

std::optional<long long> MpathSelector::figureNamed(std::string_view name) const {
    if (name == "Mpath.FirstPath" && _choice.first() != NoPath)
        return _choice.first();
    if (name == "Mpath.SecondPath" && _choice.second() != NoPath)
        return _choice.second();
    if (name == "Mpath.FirstPathPercent" && _choice.first() != NoPath)
        return _choice.percent();
    const auto parsed = parsePathName(name);
    return parsed ? pathFigureNamed(_paths[parsed->path], parsed->rest) : std::nullopt;
}

std::optional<long long> MpathSelector::pathFigureNamed(const Path& path, std::string_view name) const {
    if (!path.channel)
        return std::nullopt;
    const std::pair<std::string_view, long long> figures[] = {
        {"SendDelay", path.sendDelay(_baseDelay)},
        {"SendLossrate", path.sending.loss},
        {"SendBytes", path.channel->bytesSent},
        {"RecvDelay", path.recvDelay()},
        {"RecvLossrate", path.receiving.loss},
        {"RecvBytes", path.channel->receiver.bytesReceived()},
        {"Score", int(path.score)},
    };
    for (const auto& [figure, value] : figures)
        if (figure == name)
            return value;
    return std::nullopt;
}

String MpathSelector::getStatusText() {
    const std::lock_guard lock(_mutex);
    String text;
    for (int number = 0; number < PathCount; ++number) {
        const Path& path = _paths[number];
        if (!path.channel)
            continue;
        text += formatString("[CHL%d] %s\r\nScore: %d", number, path.channel->name.c_str(), int(path.score));
        if (number == _choice.first() || number == _choice.second()) {
            const int percent = number == _choice.first() ? _choice.percent() : 100 - _choice.percent();
            text += formatString(" (%d percent)%s", percent, _frozen ? "(freeze)" : "");
        }
        const auto dataTicks = path.channel->dataTicks;
        text += formatString("\r\nSend delay/loss: %d/%d\r\nRecv delay/loss: %d/%d%s\r\n\r\n",
                             path.sendDelay(_baseDelay), path.sending.loss, path.recvDelay(), path.receiving.loss,
                             dataTicks && getCurTicks() - *dataTicks < RecentDataMs ? "(data)" : "");
    }
    return text;
}

} // namespace Mpath
