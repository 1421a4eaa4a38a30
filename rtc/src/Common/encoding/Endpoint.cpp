#include "Common/Endpoint.h"

#include "rtc/src/Common/encoding/WhiteSpace.h"
#include "rtc/src/toolbox/Text.h"

#include <algorithm>

namespace Common {
namespace {

constexpr int HighestPort = 65535;
constexpr int MinZipThreshold = 128;
constexpr int NoNumber = -1;
constexpr const char* FlagOn = "1";
constexpr std::string_view MappingKey = Endpoint::MappedHost;

class Words {
public:
    explicit Words(const String& text) : _bytes(text.buffer()) {}

    /// Empty at the end.
    std::string_view next() {
        skipWhiteSpace(_rest);
        const auto end = std::find_if(_rest.begin(), _rest.end(), [](char c) { return isWhiteSpace(c) || c == ';'; });
        const std::string_view word(_rest.begin(), end);
        _rest.remove_prefix(std::min(word.size() + 1, _rest.size()));
        return word;
    }

    /// Hands each remaining word to `take`, which may read the option's value, until that fails.
    template <class Take>
    bool forEach(Take take) {
        for (std::string_view word = next(); !word.empty(); word = next()) {
            if (!take(word))
                return false;
        }
        return true;
    }

private:
    const BufferRef _bytes;
    std::string_view _rest = _bytes.view();
};

int toNumber(std::string_view word) {
    const long long number = String(word).toLong(NoNumber);
    return std::in_range<int>(number) ? static_cast<int>(number) : NoNumber;
}

bool readHost(Words& words, String& host) {
    const std::string_view value = words.next();
    if (value.empty() || value.starts_with('-'))
        return false;
    host = value;
    return true;
}

// Any word that is no mapping option is passed over.
bool readMapping(std::string_view word, Words& words, StrStrMap& maps) {
    if (word != "-m" && !word.starts_with("-m:"))
        return true;
    String host;
    if (!readHost(words, host))
        return false;
    maps[word == "-m" ? MappingKey : word.substr(1)] = host;
    return true;
}

bool readPort(std::string_view value, Endpoint& endpoint) {
    const std::size_t dots = value.find("..");
    const int low = toNumber(value.substr(0, dots));
    if (low < 1 || low > HighestPort)
        return false;
    if (dots == std::string_view::npos) {
        endpoint.port = low;
        return true;
    }
    const int high = toNumber(value.substr(dots + 2));
    if (high <= low || high > HighestPort)
        return false;
    endpoint.options[Endpoint::MinPort] = String(low);
    endpoint.options[Endpoint::MaxPort] = String(high);
    return true;
}

bool readZipThreshold(std::string_view value, Endpoint& endpoint) {
    const int threshold = toNumber(value);
    if (threshold >= 0)
        endpoint.zipThreshold = std::max(threshold, MinZipThreshold);
    return threshold >= 0;
}

bool isDatagram(const String& protocol) {
    return protocol == "udp" || protocol == "sudp";
}

bool readOption(std::string_view word, Words& words, Endpoint& endpoint) {
    if (word == "-h")
        return readHost(words, endpoint.host);
    if (word == "-p")
        return readPort(words.next(), endpoint);
    if (word == "-z")
        return readZipThreshold(words.next(), endpoint);
    if (word == "-hdflt" || word == "-mdflt" || (word == "-pt" && isDatagram(endpoint.protocol))) {
        endpoint.options[word.substr(1)] = FlagOn;
        return true;
    }
    return readMapping(word, words, endpoint.options);
}

} // namespace

bool Endpoint::hasFlag(const char* key) const {
    const auto found = options.find(key);
    return found != options.end() && found->second == FlagOn;
}

String Endpoint::getHost(const String& selector) const {
    // Shorter keys come first, so the last match is the longest.
    String best = host;
    for (const auto& [key, value] : options) {
        if (key.matchAt(0, MappedHost) && selector.startsWith(key.view().substr(MappingKey.size())))
            best = value;
    }
    return best;
}

bool decodeEndpoint(const String& text, Endpoint& endpoint) {
    Words words(text);
    endpoint = {};
    endpoint.protocol = words.next();
    if (!isDatagram(endpoint.protocol) && endpoint.protocol != "tcp" && endpoint.protocol != "stcp")
        return false;
    return words.forEach([&](std::string_view word) { return readOption(word, words, endpoint); });
}

bool decodeEndpointVec(const String& text, EndpointVec& endpoints) {
    const BufferRef bytes = text.buffer();
    endpoints.clear();
    for (std::string_view rest = bytes.view(); !rest.empty();) {
        const std::string_view piece = rest.substr(0, rest.find(';'));
        rest.remove_prefix(std::min(piece.size() + 1, rest.size()));
        if (rtc::trimmed(piece).empty())
            continue;
        Endpoint endpoint;
        if (!decodeEndpoint(rtc::trimmed(piece), endpoint))
            return false;
        endpoints.push_back(std::move(endpoint));
    }
    return !endpoints.empty();
}

bool decodeEndpointHosts(const String& text, StrVec& hosts) {
    Words words(text);
    return words.forEach([&](std::string_view word) {
        if (word != "-h")
            return true;
        String host;
        if (!readHost(words, host))
            return false;
        hosts.push_back(std::move(host));
        return true;
    });
}

bool decodeEndpointMaps(const String& text, StrStrMap& maps) {
    Words words(text);
    return words.forEach([&](std::string_view word) { return readMapping(word, words, maps); });
}

String encodeEndpoint(const Endpoint& endpoint, const String& selector) {
    String text = endpoint.protocol;
    if (const String host = selector.empty() ? endpoint.host : endpoint.getHost(selector); !host.empty())
        text += " -h " + host;
    if (endpoint.port != 0)
        text += " -p " + String(endpoint.port);
    if (endpoint.zipThreshold >= 0)
        text += " -z " + String(endpoint.zipThreshold);
    for (const auto& [key, value] : endpoint.options) {
        if (key == Endpoint::PairTcp && value == FlagOn)
            text += " -pt";
        else if (selector.empty() && key.matchAt(0, Endpoint::MappedHost))
            text += " -" + (key == Endpoint::MappedHost ? "m" : key) + " " + value;
    }
    return text += ";";
}

String encodeEndpointVec(const EndpointVec& endpoints, const String& selector) {
    String text;
    for (const Endpoint& endpoint : endpoints)
        text += encodeEndpoint(endpoint, selector);
    return text;
}

} // namespace Common
