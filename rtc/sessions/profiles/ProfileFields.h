#pragma once

#include "rtc/src/xml/XmlElement.h"

#include <array>
#include <cstdint>
#include <variant>

namespace rtc {

/// In host byte order.
struct Ipv4Address {
    uint32_t value = 0;
};

struct Ipv6Address {
    std::array<uint8_t, 16> bytes{};
};

/// A member of a record, and its name in a settings file.
struct ProfileField {
    using Value = std::variant<bool*, uint8_t*, uint16_t*, uint32_t*, std::string*, Ipv4Address*, Ipv6Address*>;

    /// An element's name; "@name" is an attribute of the group's element, and an empty name that element's own text.
    std::string name;
    Value value;
    /// Such a text is written obscured.
    bool isSecret = false;

    std::string print() const;
    /// A text that doesn't convert leaves the member as it was.
    void parse(std::string_view text) const;
};

/// The fields below one element. Its path is like "STUN/Server"; "EXT[2]" is the second element of that name.
struct ProfileGroup {
    std::string path;
    std::vector<ProfileField> fields;
};

/// In the order of the file. Groups share the elements of the paths that they have in common.
using ProfileTable = std::vector<ProfileGroup>;

/// A field that is missing keeps its value, except a text, which is cleared.
void loadFields(const ProfileTable& table, const XmlElement& section);
/// False when a secret can't be obscured.
[[nodiscard]] bool saveFields(const ProfileTable& table, XmlElement& section);

} // namespace rtc
