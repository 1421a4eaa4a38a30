#pragma once

#include "rtc/media/api/ViECodec.h"
#include "rtc/mvd/MvdCodec.h"

#include <optional>

namespace rtc::mvd {

/// A codec of the component: its record, and the engine's codec that carries it.
struct CodecEntry {
    MvdCdcCfg record;
    qivmme::VideoCodec carrier;

    /// The carrier with the record's payload type, size and rates, and no room to adapt.
    qivmme::VideoCodec engineCodec() const;
};

/// The engine's codecs, and those of the component's built-in ones that they can carry.
class CodecCatalog {
public:
    explicit CodecCatalog(qivmme::ViECodec& engine);

    /// In the engine's order. Every stream starts with a copy.
    const std::vector<CodecEntry>& entries() const { return _entries; }
    std::optional<qivmme::VideoCodec> engineCodec(std::string_view name) const;

private:
    void adopt(const qivmme::VideoCodec& carrier);

    std::vector<qivmme::VideoCodec> _engineCodecs;
    std::vector<CodecEntry> _entries;
};

} // namespace rtc::mvd
