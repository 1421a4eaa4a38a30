#include "rtc/sessions/sdp/Description.h"

#include "rtc/sessions/sdp/Words.h"

#include <algorithm>

namespace rtc::sdp {
namespace {

constexpr size_t MaxSize = 64 * 1024;

template <class T>
bool read(std::string_view text, T& number) {
    const auto value = parseNumber<T>(text);
    number = value.value_or(0);
    return value.has_value();
}

bool read(std::span<const std::string_view> fields, Address& address) {
    if (fields.size() != 3 || fields[0] != "IN" || (fields[1] != "IP4" && fields[1] != "IP6"))
        return false;
    address = {fields[1] == "IP6", std::string(fields[2])};
    return true;
}

bool readOrigin(std::string_view value, Origin& origin) {
    const auto fields = words(value);
    if (fields.size() != 6)
        return false;
    origin.userName = fields[0];
    return read(fields[1], origin.sessionId) && read(fields[2], origin.version) &&
           read(std::span(fields).subspan(3), origin.address);
}

bool readMediaLine(std::string_view value, Media& media) {
    const auto fields = words(value);
    if (fields.size() < 4)
        return false;
    media.kind = fields[0];
    media.profile = fields[2];
    media.formats.assign(fields.begin() + 3, fields.end());
    const auto [port, count] = cutAt(fields[1], '/');
    return read(port, media.port) && (port == fields[1] || read(count, media.portCount.emplace()));
}

bool readSectionLine(std::string_view line, Section& section) {
    const std::string_view value = line.substr(2);
    const auto [name, rest] = cutAt(value, ':');
    switch (line[0]) {
    case 'i':
        section.information = value;
        return true;
    case 'c':
        return read(words(value), section.connections.emplace_back());
    case 'b':
        return !name.empty() && read(rest, section.bandwidths.emplace_back(Bandwidth{std::string(name)}).value);
    case 'a':
        section.attributes.push_back(
            {std::string(name), name == value ? std::nullopt : std::optional<std::string>(rest)});
        return !name.empty();
    default:
        section.otherLines.emplace_back(line);
        return true;
    }
}

bool isWellFormed(std::string_view line) {
    return line.size() >= 2 && line[0] >= 'a' && line[0] <= 'z' && line[1] == '=' &&
           line.find_first_of(std::string_view("\0\r", 2)) == line.npos;
}

std::string textOf(const Address& address) {
    return (address.isIp6 ? "IN IP6 " : "IN IP4 ") + address.host;
}

void addLine(std::string& text, std::string_view line) {
    text.append(line).append("\r\n");
}

void addSection(std::string& text, const Section& section) {
    const auto addOthers = [&](bool beforeConnection) {
        for (const std::string& line : section.otherLines) {
            if ((line.starts_with('u') || line.starts_with('e') || line.starts_with('p')) == beforeConnection)
                addLine(text, line);
        }
    };
    if (section.information)
        addLine(text, "i=" + *section.information);
    addOthers(true);
    for (const Address& address : section.connections)
        addLine(text, "c=" + textOf(address));
    for (const Bandwidth& bandwidth : section.bandwidths)
        addLine(text, "b=" + bandwidth.type + ":" + std::to_string(bandwidth.value));
    addOthers(false);
    for (const Attribute& attribute : section.attributes)
        addLine(text, "a=" + attribute.name + (attribute.value ? ":" + *attribute.value : ""));
}

} // namespace

bool Section::has(std::string_view attribute) const {
    return std::ranges::find(attributes, attribute, &Attribute::name) != attributes.end();
}

std::vector<std::string_view> Section::values(std::string_view attribute) const {
    std::vector<std::string_view> found;
    for (const auto& [name, value] : attributes) {
        if (name == attribute && value)
            found.emplace_back(*value);
    }
    return found;
}

const Media* Description::find(std::string_view kind) const {
    const auto found = std::ranges::find(media, kind, &Media::kind);
    return found == media.end() ? nullptr : &*found;
}

std::optional<Description> decode(std::string_view text) {
    if (text.size() > MaxSize)
        return std::nullopt;
    Description description;
    bool hasVersion = false, hasOrigin = false;
    for (std::string_view line : split(text, '\n')) {
        line.remove_suffix(line.ends_with('\r'));
        if (line.empty())
            continue;
        // The version is the first line, and no other.
        if (!isWellFormed(line) || (line[0] == 'v') == hasVersion)
            return std::nullopt;

        const bool inSession = description.media.empty();
        bool isValid = true;
        if (line[0] == 'v') {
            isValid = hasVersion = line == "v=0";
        } else if (line[0] == 'o') {
            isValid = hasOrigin = inSession && !hasOrigin && readOrigin(line.substr(2), description.origin);
        } else if (line[0] == 's') {
            description.name = line.substr(2);
            isValid = inSession;
        } else if (line[0] == 'm') {
            isValid = readMediaLine(line.substr(2), description.media.emplace_back());
        } else {
            isValid = readSectionLine(line, inSession ? static_cast<Section&>(description) : description.media.back());
        }
        if (!isValid)
            return std::nullopt;
    }
    return hasOrigin ? std::optional(std::move(description)) : std::nullopt;
}

std::string encode(const Description& description) {
    const Origin& origin = description.origin;
    std::string userName = origin.userName.empty() ? "-" : origin.userName;
    std::ranges::replace_if(userName, isBlank, '_');

    std::string text;
    addLine(text, "v=0");
    addLine(text, "o=" + userName + " " + std::to_string(origin.sessionId) + " " + std::to_string(origin.version) +
                      " " + textOf(origin.address));
    addLine(text, "s=" + description.name);
    addSection(text, description);
    for (const Media& media : description.media) {
        std::string line = "m=" + media.kind + " " + std::to_string(media.port);
        if (media.portCount)
            append(line, "/", std::to_string(*media.portCount));
        append(line, " ", media.profile);
        for (const std::string& format : media.formats)
            append(line, " ", format);
        addLine(text, line);
        addSection(text, media);
    }
    return text;
}

} // namespace rtc::sdp
