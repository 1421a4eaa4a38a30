#pragma once

#include "rtc/sessions/profiles/ProfileFields.h"

namespace rtc {

/// The names of up to sixteen codecs, the preferred one first.
class CodecOrder {
public:
    static constexpr size_t Capacity = 16;

    /// The order for offers, of the codecs that an engine has. The oldest phones are too slow for opus.
    static CodecOrder forVoice(const std::vector<std::string>& codecs, std::string_view hardwareModel);
    static CodecOrder forVideo(const std::vector<std::string>& codecs);

    std::vector<std::string> names() const;
    /// A name that is new goes last; false when there is no room for it.
    bool enable(const std::string& name, bool on);
    /// False for a name that isn't there.
    bool move(const std::string& name, size_t position);

    /// Adds "<path>[1]" to "<path>[16]".
    void addFields(const std::string& path, ProfileTable& table);

private:
    static CodecOrder preferring(const std::vector<std::string>& first, const std::vector<std::string>& codecs);
    void assign(const std::vector<std::string>& names);

    /// Those that are free are empty.
    std::array<std::string, Capacity> _places;
};

} // namespace rtc
