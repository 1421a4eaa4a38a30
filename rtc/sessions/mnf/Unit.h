#pragma once

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/profiles/MediaSettings.h"
#include "rtc/sessions/sdp/Attributes.h"

namespace rtc::mnf {

inline constexpr uint32_t NoStream = 0xffff'ffff;

enum class Medium { Audio = 0, Video = 1 };

/// Which of a unit's values count: our own wishes, or what was agreed with the peer.
enum class Phase { Local, Negotiated };

/// One value as we wish it, as the peer has offered it, and as it was agreed.
template <class T>
struct Negotiable {
    T local{};
    T remote{};
    T negotiated{};

    const T& in(Phase phase) const { return phase == Phase::Negotiated ? negotiated : local; }
};

/// What a unit may know of its session.
class Context {
public:
    virtual const MediaSettings& settings() const = 0;
    /// Whether there is a video stream in use.
    virtual bool hasVideo() const = 0;
    virtual uint32_t audioStreamId() const = 0;

protected:
    ~Context() = default;
};

/// One aspect of a stream (its codecs, redundancy, a kind of feedback), which it carries from the offer to the answer
/// and to the engine.
class Unit {
public:
    virtual ~Unit() = default;

    virtual const char* name() const = 0;
    virtual void read(const sdp::Media& offer) = 0;
    virtual void negotiate() = 0;
    virtual void fill(sdp::Media& media, Phase phase) const = 0;
    /// False when the engine refuses.
    virtual bool apply(uint32_t streamId, Phase phase) = 0;
};

/// Logs why a unit's `apply` fails, and gives its result.
inline bool refused(const char* line) {
    mnfLog.error("%s", line);
    return false;
}

/// The unit without which a stream can't be used.
class CodecUnit : public Unit {
public:
    /// The preferred one first.
    virtual std::vector<sdp::Format> formats(Phase phase) const = 0;
    /// Whether the first codec that was agreed differs from the one that the engine was last given.
    virtual bool hasChanged() const = 0;
};

} // namespace rtc::mnf
