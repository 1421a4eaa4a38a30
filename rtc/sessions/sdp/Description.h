#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// A session description (RFC 4566). Attributes stay text here, in their order; Attributes.h and FormatParameters.h read
// and write those that we understand.
namespace rtc::sdp {

struct Address {
    bool isIp6 = false;
    /// An IP address or a host name, with the "/ttl" of a multicast address if it has one.
    std::string host = "0.0.0.0";

    bool operator==(const Address&) const = default;
};

struct Attribute {
    std::string name;
    /// None for a flag such as "a=rtcp-mux".
    std::optional<std::string> value{};

    bool operator==(const Attribute&) const = default;
};

struct Bandwidth {
    std::string type;
    uint32_t value = 0;

    bool operator==(const Bandwidth&) const = default;
};

/// What the session and each of its media have alike.
struct Section {
    std::optional<std::string> information{};
    std::vector<Address> connections{};
    std::vector<Bandwidth> bandwidths{};
    std::vector<Attribute> attributes{};
    /// The lines that have no field here ("t=0 0", "e=..."), as they came.
    std::vector<std::string> otherLines{};

    bool has(std::string_view attribute) const;
    /// Of all attributes of that name that have one.
    std::vector<std::string_view> values(std::string_view attribute) const;

    bool operator==(const Section&) const = default;
};

struct Media : Section {
    /// "audio", "video" and so on.
    std::string kind{};
    /// 0 refuses or closes the stream.
    uint16_t port = 0;
    std::optional<uint16_t> portCount{};
    std::string profile = "RTP/AVP";
    std::vector<std::string> formats{};

    bool operator==(const Media&) const = default;
};

struct Origin {
    std::string userName = "-";
    uint64_t sessionId = 0;
    uint64_t version = 0;
    Address address{};

    bool operator==(const Origin&) const = default;
};

struct Description : Section {
    Origin origin{};
    std::string name = "-";
    std::vector<Media> media{};

    /// The first of that kind, or null.
    const Media* find(std::string_view kind) const;

    bool operator==(const Description&) const = default;
};

/// Nothing unless the text begins with "v=0", has an origin, and is well formed in every line and number. It may have
/// at most 64 KiB. Lines end with CR LF or LF, and their order within a section is free.
std::optional<Description> decode(std::string_view text);
/// In the line order of RFC 4566. Blanks in the user name become "_", since they would end that field.
std::string encode(const Description& description);

} // namespace rtc::sdp
