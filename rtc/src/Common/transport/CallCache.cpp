#include "rtc/src/Common/transport/CallCache.h"

#include "Common/Time.h"

namespace Common {

/// Nearly every request is new; in a sparse table it meets an empty bucket and touches no other entry's memory.
CallCache::CallCache() {
    _byMagic.max_load_factor(0.2f);
}

void CallCache::add(const String& magic, const String& command, const Stream& params, const Answer& answer) {
    const size_t size = size_t(magic.size()) + command.size() + params.size() + answer.reply.size();
    const unsigned now = getCurTicks();
    std::lock_guard lock(_mutex);
    if (_byMagic.contains(magic.view()))
        return;

    // A full cache is the normal state of a busy server; the new entry then takes the memory of an old one.
    std::string bytes;
    while (!_entries.empty() && (_entries.size() >= _maxCount || _bytes + size > MaxBytes))
        bytes = dropOldest();
    if (bytes.capacity() > 2 * size)
        std::string().swap(bytes);
    bytes.clear();
    bytes.reserve(size);
    bytes.append(magic.view()).append(command.view());
    for (const Stream* part : {&params, &answer.reply})
        for (const BufferRef& piece : part->contents().pieces())
            bytes.append(piece.view());

    _entries.push_back(
        {std::move(bytes), magic.view().size(), command.view().size(), size_t(params.size()), answer.result, now});
    _byMagic.emplace(_entries.back().magic(), &_entries.back());
    _bytes += _entries.back().footprint();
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

std::string CallCache::dropOldest() {
    _byMagic.erase(_entries.front().magic());
    _bytes -= _entries.front().footprint();
    std::string bytes = std::move(_entries.front().bytes);
    _entries.pop_front();
    return bytes;
}

} // namespace Common
