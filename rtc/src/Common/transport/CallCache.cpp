#include "rtc/src/Common/transport/CallCache.h"

#include "Common/Time.h"

namespace Common {

void CallCache::add(const String& magic, const String& command, const Stream& params, const Answer& answer) {
    Entry entry{{}, magic.view().size(), command.view().size(), params.view().size(), answer.result, getCurTicks()};
    entry.bytes.reserve(entry.magicSize + entry.commandSize + entry.paramsSize + answer.reply.view().size());
    entry.bytes.append(magic.view()).append(command.view()).append(params.view()).append(answer.reply.view());

    std::lock_guard lock(_mutex);
    const Entry& stored = _entries.emplace_back(std::move(entry));
    if (!_byMagic.emplace(stored.magic(), &stored).second)
        return _entries.pop_back();
    _bytes += stored.footprint();
    while (_bytes > MaxBytes && _entries.size() > 1)
        dropOldest();
}

std::optional<CallCache::Answer> CallCache::find(const String& magic, const String& command, const Stream& params) {
    std::lock_guard lock(_mutex);
    const auto found = _byMagic.find(magic.view());
    if (found == _byMagic.end())
        return std::nullopt;
    const Entry& entry = *found->second;
    const std::string_view rest = std::string_view(entry.bytes).substr(entry.magicSize);
    if (rest.substr(0, entry.commandSize) != command.view() ||
        rest.substr(entry.commandSize, entry.paramsSize) != params.view())
        return std::nullopt;
    const std::string_view reply = rest.substr(entry.commandSize + entry.paramsSize);
    return Answer{entry.result, Stream(reply.data(), int(reply.size()))};
}

void CallCache::setLimits(size_t count, unsigned timeoutMs) {
    std::lock_guard lock(_mutex);
    _maxCount = count;
    _timeout = timeoutMs;
}

void CallCache::purge() {
    std::lock_guard lock(_mutex);
    const unsigned now = getCurTicks();
    while (!_entries.empty() && (_entries.size() >= _maxCount || now - _entries.front().ticks >= _timeout))
        dropOldest();
}

void CallCache::clear() {
    std::lock_guard lock(_mutex);
    while (!_entries.empty())
        dropOldest();
}

size_t CallCache::size() {
    std::lock_guard lock(_mutex);
    return _entries.size();
}

void CallCache::dropOldest() {
    _byMagic.erase(_entries.front().magic());
    _bytes -= _entries.front().footprint();
    _entries.pop_front();
}

} // namespace Common
