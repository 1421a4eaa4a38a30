#include "rtc/sessions/profiles/ProfileFields.h"

#include "rtc/sessions/msf/MsfObscure.h"
#include "rtc/src/toolbox/Text.h"
#include "rtc/src/util/Inet.h"

#include <arpa/inet.h>

namespace rtc {
namespace {

constexpr char ObscuredAttribute[] = "obscured";

std::string toText(std::integral auto number) {
    return std::to_string(number);
}

std::string toText(const std::string& text) {
    return text;
}

std::string toText(Ipv4Address address) {
    return Zos_InetIpToStr(address.value);
}

std::string toText(const Ipv6Address& address) {
    std::array<char, INET6_ADDRSTRLEN> text{};
    inet_ntop(AF_INET6, address.bytes.data(), text.data(), text.size());
    return text.data();
}

template <std::integral Number>
void fromText(std::string_view text, Number& number) {
    constexpr size_t MaxDigits = sizeof number == 1 ? 3 : 10;
    if (text.size() <= MaxDigits)
        number = parseNumber<Number>(text).value_or(number);
}

void fromText(std::string_view text, bool& flag) {
    flag = parseNumber<uint32_t>(text).value_or(flag) != 0;
}

void fromText(std::string_view text, std::string& value) {
    value = text;
}

void fromText(std::string_view text, Ipv4Address& address) {
    address.value = Zos_InetAddr(std::string(text)).value_or(address.value);
}

void fromText(std::string_view text, Ipv6Address& address) {
    if (Ipv6Address parsed; inet_pton(AF_INET6, std::string(text).c_str(), parsed.bytes.data()) == 1)
        address = parsed;
}

/// A long text goes in pieces, with a blank between them.
std::optional<std::string> obscured(std::string_view plain) {
    std::string text;
    for (size_t at = 0; at < plain.size(); at += MSF_OBSCURE_MAX) {
        const auto piece = Msf_EncryptStr(plain.substr(at, MSF_OBSCURE_MAX));
        if (!piece)
            return std::nullopt;
        text += (at ? " " : "") + *piece;
    }
    return text;
}

std::optional<std::string> revealed(std::string_view text) {
    std::string plain;
    for (const std::string_view piece : split(text, ' ')) {
        const auto bytes = Msf_DecryptStr(piece);
        if (!bytes)
            return std::nullopt;
        plain += *bytes;
    }
    return plain;
}

struct Step {
    std::string_view name;
    size_t index = 0;
};

std::vector<Step> stepsOf(std::string_view path) {
    std::vector<Step> steps;
    for (const std::string_view part : split(path, '/')) {
        const size_t bracket = part.find('[');
        const auto number = part.ends_with(']') ? part.substr(bracket + 1, part.size() - bracket - 2) : "1";
        steps.push_back({part.substr(0, bracket), parseNumber<size_t>(number).value() - 1});
    }
    return steps;
}

std::optional<std::string> findText(const XmlElement& group, const std::string& name) {
    if (name.starts_with('@')) {
        const std::string* value = group.attribute(name.substr(1));
        return value ? std::optional(*value) : std::nullopt;
    }
    const XmlElement* element = name.empty() ? &group : group.child(name);
    if (!element)
        return std::nullopt;
    const std::string* mark = element->attribute(ObscuredAttribute);
    return mark && *mark == "1" ? revealed(element->text) : element->text;
}

bool saveField(const ProfileField& field, XmlElement& group) {
    if (field.name.starts_with('@')) {
        group.attributes.emplace_back(field.name.substr(1), field.print());
        return true;
    }
    XmlElement& element = field.name.empty() ? group : group.add(field.name);
    const auto text = field.isSecret ? obscured(field.print()) : field.print();
    if (field.isSecret)
        element.attributes.emplace_back(ObscuredAttribute, "1");
    element.text = text.value_or("");
    return text.has_value();
}

} // namespace

std::string ProfileField::print() const {
    return std::visit([](const auto* member) { return toText(*member); }, value);
}

void ProfileField::parse(std::string_view text) const {
    std::visit([&](auto* member) { fromText(text, *member); }, value);
}

void loadFields(const ProfileTable& table, const XmlElement& section) {
    for (const auto& [path, fields] : table) {
        const XmlElement* group = &section;
        for (const Step& step : stepsOf(path))
            group = group ? group->child(step.name, step.index) : nullptr;
        // No other kind of value converts from an empty text, so this clears just the texts.
        for (const ProfileField& field : fields)
            field.parse(group ? findText(*group, field.name).value_or("") : "");
    }
}

bool saveFields(const ProfileTable& table, XmlElement& section) {
    for (const auto& [path, fields] : table) {
        XmlElement* group = &section;
        for (const Step& step : stepsOf(path))
            group = &group->obtain(step.name, step.index);
        for (const ProfileField& field : fields) {
            if (!saveField(field, *group))
                return false;
        }
    }
    return true;
}

} // namespace rtc
