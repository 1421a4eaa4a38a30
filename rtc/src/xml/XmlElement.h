#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace rtc {

/// An element of a settings file or a report, with its attributes and children in order. It holds either a text or
/// children; all texts are plain UTF-8, without references.
struct XmlElement {
    static constexpr size_t MaxDepth = 32;
    static constexpr size_t Everywhere = -1;

    std::string name;
    std::string text{};
    std::vector<std::pair<std::string, std::string>> attributes{};
    std::vector<XmlElement> children{};

    /// The root. None for a document that is not well formed, declares a document type or is nested too deeply.
    static std::optional<XmlElement> parse(std::string_view document);
    /// Whether an element or an attribute may be so named: ASCII letters, digits, "_", "-" and ".".
    static bool isName(std::string_view name);

    /// A document with byte-order mark and declaration, an element to a line, indented by two blanks. The lines of the
    /// first `crLfLevels` levels end with CR LF, deeper ones with LF. What XML can't hold is written as U+FFFD.
    std::string print(size_t crLfLevels = Everywhere) const;

    /// These give null when there is none. `index` counts the children of that name, from 0.
    const XmlElement* child(std::string_view childName, size_t index = 0) const;
    const std::string* attribute(std::string_view attributeName) const;

    /// The reference holds until the next child is added.
    XmlElement& add(std::string childName, std::string childText = {});
    /// Finds that child, or adds children of its name until it exists.
    XmlElement& obtain(std::string_view childName, size_t index = 0);

    bool operator==(const XmlElement&) const = default;
};

} // namespace rtc
