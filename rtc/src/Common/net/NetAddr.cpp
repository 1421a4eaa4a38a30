#include "Common/NetAddr.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

namespace Common {
namespace {

constexpr size_t MaxNumberLength = 15;
constexpr size_t NotFound = std::string_view::npos;

std::optional<long> parseNumber(std::string_view text, int base, long max) {
    if (text.size() > MaxNumberLength)
        return {};
    const std::string terminated(text);
    char* end = nullptr;
    const long value = std::strtol(terminated.c_str(), &end, base);
    const size_t used = end - terminated.c_str();
    if (used == 0 || value < 0 || value > max || text.find_first_not_of("\t\n\r ", used) != NotFound)
        return {};
    return value;
}

/// The bytes of the groups on one side of a "::", or of a whole address.
std::optional<std::vector<uint8_t>> parseGroups(std::string_view text, bool endsAddress) {
    std::vector<uint8_t> bytes;
    for (bool more = !text.empty(); more;) {
        const size_t colon = text.find(':');
        more = colon != NotFound;
        if (const auto group = parseNumber(text.substr(0, colon), 16, 0xffff)) {
            bytes.push_back(static_cast<uint8_t>(*group >> 8));
            bytes.push_back(static_cast<uint8_t>(*group));
        } else if (const auto quad = net_parse_ipv4(text); quad && endsAddress) {
            bytes.insert(bytes.end(), quad->begin(), quad->end());
        } else {
            return {};
        }
        text.remove_prefix(more ? colon + 1 : 0);
    }
    return bytes;
}

} // namespace

std::optional<std::array<uint8_t, 4>> net_parse_ipv4(std::string_view text) {
    std::array<uint8_t, 4> bytes{};
    for (uint8_t& byte : bytes) {
        const size_t dot = text.find('.');
        const bool last = &byte == &bytes.back();
        const auto value = parseNumber(text.substr(0, dot), 0, 0xff);
        if (!value || last != (dot == NotFound))
            return {};
        byte = static_cast<uint8_t>(*value);
        text.remove_prefix(last ? 0 : dot + 1);
    }
    return bytes;
}

std::optional<std::array<uint8_t, 16>> net_parse_ipv6(std::string_view text) {
    const size_t gap = text.find("::");
    const bool hasGap = gap != NotFound;
    const auto head = parseGroups(text.substr(0, gap), !hasGap);
    const auto tail = parseGroups(hasGap ? text.substr(gap + 2) : "", true);
    if (!head || !tail)
        return {};

    std::array<uint8_t, 16> bytes{};
    const size_t given = head->size() + tail->size();
    if (hasGap ? given >= bytes.size() : given != bytes.size())
        return {};
    std::copy(head->begin(), head->end(), bytes.begin());
    std::copy_backward(tail->begin(), tail->end(), bytes.end());
    return bytes;
}

std::optional<net_addr> net_addr_make(std::string_view text, int port, int wildcardFamily) {
    if (text.empty())
        return net_addr(wildcardFamily, port);
    if (const auto bytes = net_parse_ipv4(text)) {
        net_addr addr(AF_INET, port);
        std::memcpy(&addr._v4.sin_addr, bytes->data(), bytes->size());
        return addr;
    }
    if (const auto bytes = net_parse_ipv6(text)) {
        net_addr addr(AF_INET6, port);
        std::memcpy(&addr._v6.sin6_addr, bytes->data(), bytes->size());
        return addr;
    }
    return {};
}

bool net_addr_to_text(const net_addr& addr, String& host, int& port) {
    host = addr.host();
    port = addr.port();
    return !host.empty();
}

net_addr::net_addr(int family, int port) {
    _v6.sin6_family = static_cast<sa_family_t>(family);
    setPort(port);
}

String net_addr::host() const {
    const auto byte = [bytes = bytes()](int i) -> unsigned { return static_cast<uint8_t>(bytes[i]); };
    const auto group = [&](int i) { return byte(2 * i) << 8 | byte(2 * i + 1); };
    char text[INET6_ADDRSTRLEN] = "";
    if (family() == AF_INET)
        std::snprintf(text, sizeof text, "%u.%u.%u.%u", byte(0), byte(1), byte(2), byte(3));
    else if (family() == AF_INET6)
        std::snprintf(text, sizeof text, "%04x:%04x:%04x:%04x:%04x:%04x:%04x:%04x", group(0), group(1), group(2),
                      group(3), group(4), group(5), group(6), group(7));
    return text;
}

std::string_view net_addr::bytes() const {
    if (family() == AF_INET)
        return {reinterpret_cast<const char*>(&_v4.sin_addr), sizeof _v4.sin_addr};
    return {reinterpret_cast<const char*>(&_v6.sin6_addr), sizeof _v6.sin6_addr};
}

bool net_addr::operator==(const net_addr& other) const {
    return family() == other.family() && port() == other.port() && bytes() == other.bytes();
}

size_t net_addr::Hash::operator()(const net_addr& addr) const {
    return std::hash<std::string_view>()(addr.bytes()) + addr.port();
}

} // namespace Common
