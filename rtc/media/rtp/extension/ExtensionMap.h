#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>

// The elements of the one-byte-header extension block of RTP (RFC 5285).
namespace qivmme::rtp {

constexpr uint16_t OneByteExtensionProfile = 0xBEDE;

enum class ExtensionType : uint8_t {
    TransmissionOffset = 1,
    AudioLevel = 2,
    Orientation = 3,
    ApplicationData = 4,
    SecondOrientation = 5,
    AudioArs = 6,
    PictureId = 7,
};

/// Which element id stands for which type in one stream.
class ExtensionMap {
public:
    static constexpr int FirstId = 1;
    static constexpr int LastId = 14;

    /// Moves the type to this id. False for an id that is out of range or belongs to another type.
    bool add(ExtensionType type, int id) {
        if (id < FirstId || id > LastId || typeOf(id).value_or(type) != type)
            return false;
        remove(type);
        _types[id] = type;
        return true;
    }
    void remove(ExtensionType type) {
        for (auto& held : _types)
            if (held == type)
                held.reset();
    }
    bool has(ExtensionType type) const { return std::find(_types.begin(), _types.end(), type) != _types.end(); }
    /// `id` is 0 to 15.
    std::optional<ExtensionType> typeOf(int id) const { return _types[id]; }

private:
    std::array<std::optional<ExtensionType>, 16> _types;
};

} // namespace qivmme::rtp
