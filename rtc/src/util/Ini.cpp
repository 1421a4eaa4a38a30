#include "rtc/src/util/Ini.h"

#include "rtc/src/util/SafeFile.h"

#include <algorithm>

namespace {

constexpr std::string_view LineEnds = "\r\n";
constexpr std::string_view ByteOrderMark = "\xEF\xBB\xBF";
constexpr auto Npos = std::string_view::npos;

std::string_view trimmed(std::string_view text) {
    const size_t first = text.find_first_not_of(" \t");
    return first == Npos ? "" : text.substr(first, text.find_last_not_of(" \t") - first + 1);
}

std::string_view takeLine(std::string_view& text) {
    const std::string_view line = text.substr(0, text.find_first_of(LineEnds));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    return trimmed(line);
}

template <class List>
auto* findNamed(List& list, std::string_view name) {
    const auto found = std::find_if(list.begin(), list.end(), [&](const auto& entry) { return entry.name == name; });
    return found == list.end() ? nullptr : &*found;
}

template <class Entry>
Entry& obtainNamed(std::vector<Entry>& list, std::string_view name) {
    Entry* found = findNamed(list, name);
    return found ? *found : list.emplace_back(Entry{std::string(name), {}});
}

bool isSectionName(std::string_view name) {
    return !name.empty() && name.find_first_of("]\r\n") == Npos;
}

bool isKeyName(std::string_view name) {
    return !name.empty() && name[0] != ';' && name[0] != '[' && name.find_first_of("=\r\n") == Npos;
}

} // namespace

ZOS_INI ZOS_INI::parse(std::string_view text) {
    if (text.starts_with(ByteOrderMark))
        text.remove_prefix(ByteOrderMark.size());
    ZOS_INI ini;
    std::string_view section;
    while (!text.empty()) {
        const std::string_view line = takeLine(text);
        if (line.starts_with('[')) {
            // The keys under a broken heading are passed over with it: they don't belong to the section before.
            const size_t close = line.find(']');
            section = close == Npos ? "" : trimmed(line.substr(1, close - 1));
            if (isSectionName(section))
                obtainNamed(ini._sections, section);
        } else if (const size_t equals = line.find('='); equals != Npos) {
            ini.put(section, line.substr(0, equals), line.substr(equals + 1));
        }
    }
    return ini;
}

ZOS_INI ZOS_INI::load(const std::string& path) {
    return parse(Zos_SafeFileLoad(path).value_or(""));
}

std::string ZOS_INI::print() const {
    std::string text;
    for (const Section& section : _sections) {
        text += (text.empty() ? "[" : "\n[") + section.name + "]\n";
        for (const Key& key : section.keys)
            text += key.name + '=' + key.value + '\n';
    }
    return text;
}

int ZOS_INI::save(const std::string& path) const {
    return Zos_SafeFileSave(path, print());
}

std::string ZOS_INI::get(std::string_view section, std::string_view key, std::string_view fallback) const {
    const Section* inSection = findNamed(_sections, trimmed(section));
    const Key* found = inSection ? findNamed(inSection->keys, trimmed(key)) : nullptr;
    return found && !found->value.empty() ? found->value : std::string(fallback);
}

int ZOS_INI::put(std::string_view section, std::string_view key, std::string_view value) {
    // Copies, because the arguments may be texts of this INI, which adding moves.
    const std::string sectionName(trimmed(section));
    const Key entry{std::string(trimmed(key)), std::string(trimmed(value))};
    if (!isSectionName(sectionName) || !isKeyName(entry.name) || value.find_first_of(LineEnds) != Npos)
        return ZOS_FAILED;
    obtainNamed(obtainNamed(_sections, sectionName).keys, entry.name) = entry;
    return ZOS_OK;
}
