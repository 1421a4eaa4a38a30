#pragma once

#include "rtc/sessions/mnf/Unit.h"

namespace rtc::mnf {

struct ExtensionKind {
    const char* name;
    const char* logPrefix;
    const char* uri;
    /// The element's type for Mvd_RtpSetExt.
    uint32_t element;
    /// A peer that writes this as the media's "i=" line uses another form of the element.
    const char* marker = nullptr;
    uint32_t markedElement = 0;
};

inline constexpr ExtensionKind VideoOrientation{"Video CVO", "Cvo", "urn:3gpp:video-orientation", 1, "3gppCvo", 2};
inline constexpr ExtensionKind PictureId{"Video PID", "Pid", "urn:varnok:picture-id", 4};

/// An element of the RTP header extension, under the id that the offer gives it.
class ExtensionUnit final : public Unit {
public:
    ExtensionUnit(const ExtensionKind& kind, const HeaderExtensionUse& wish);

    const char* name() const override { return _kind.name; }
    void read(const sdp::Media& offer) override;
    void negotiate() override;
    void fill(sdp::Media& media, Phase phase) const override;
    bool apply(uint32_t streamId, Phase phase) override;

private:
    struct Use : sdp::HeaderExtension {
        bool isMarked = false;

        bool isOn() const { return id != 0 && (direction.sends || direction.receives); }
    };

    const ExtensionKind _kind;
    Negotiable<Use> _use;
    std::optional<uint32_t> _appliedElement;
};

} // namespace rtc::mnf
