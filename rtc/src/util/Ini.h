#pragma once

#include "rtc/src/util/Result.h"

#include <string>
#include <string_view>
#include <vector>

/// An INI file: "[section]" lines, "key=value" lines and ";" comment lines. Names match exactly, and blanks around
/// names and values don't count. A section or key that comes again keeps its first place and takes the later value.
/// Comments, other lines and keys before the first section are passed over.
class ZOS_INI {
public:
    struct Key {
        std::string name;
        std::string value;

        bool operator==(const Key&) const = default;
    };

    struct Section {
        std::string name;
        std::vector<Key> keys;

        bool operator==(const Section&) const = default;
    };

    static ZOS_INI parse(std::string_view text);
    /// A missing or unreadable file gives an empty INI.
    static ZOS_INI load(const std::string& path);

    std::string print() const;
    /// Through the safe-file writer.
    int save(const std::string& path) const;

    /// In file order.
    const std::vector<Section>& sections() const { return _sections; }

    /// The fallback when the section or the key is missing or the value is empty.
    std::string get(std::string_view section, std::string_view key, std::string_view fallback = {}) const;
    /// Adds the section and the key when they are missing. Refuses what would not be read back as this one key, such
    /// as a line end in the value.
    int put(std::string_view section, std::string_view key, std::string_view value);

private:
    std::vector<Section> _sections;
};
