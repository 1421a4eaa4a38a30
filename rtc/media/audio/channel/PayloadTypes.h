#pragma once

#include "rtc/media/audio/codecs/Codecs.h"

#include <map>

namespace qivmme::audio {

/// Which codec each received payload type stands for, with its decoder. It starts with the listed codecs.
class PayloadTypes {
public:
    struct Entry {
        AudioCodec codec;
        const KnownCodec* known;
        /// Made at the first packet. Null for AAC and RED.
        std::shared_ptr<Decoder> decoder{};
    };

    PayloadTypes();

    /// Moves the codec to its payload type, in place of whichever had that. False for an unknown codec or type.
    bool add(const AudioCodec& codec);
    /// For "AMR" or "AMR-WB".
    void setAmrFormat(const std::string& name, AmrFormat format);

    /// Null for an unknown type.
    const Entry* find(uint8_t type);

private:
    std::map<int, Entry> _entries;
    /// By name.
    std::map<std::string, AmrFormat> _amrFormats;
};

} // namespace qivmme::audio
