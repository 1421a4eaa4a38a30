#pragma once

#include "rtc/arc/ArcMedia.h"
#include "rtc/external/src/Client/MediaSession.h"

#include <array>
#include <atomic>
#include <memory>

namespace rtc::arc {

enum class MediaState { Idle, Connecting, Connected };
const char* nameOf(MediaState state);

enum class StreamMode {
    Plain,
    File,
    Multiplexed, ///< plain, but sent over the reliable UDP stream while that is open, behind a byte with its type
};

/// What stands behind an ARC_MC_ID: a media session and its streams, closed when the last call on it has returned.
/// Types are below ARC_MC_STRM_TYPES. It needs no lock: of two who open the same stream the session refuses one, and
/// a handle is copied before it is used.
class MediaClient : public std::enable_shared_from_this<MediaClient> {
public:
    /// Null when the client has ended.
    static std::shared_ptr<MediaClient> open(ARC_MC_ID id, const Common::Handle<Client::SessionHost>& host);
    explicit MediaClient(ARC_MC_ID id);
    ~MediaClient();

    /// `onFailed` is for an attempt that fails after this has returned, and for a session that is lost later.
    bool start(const Common::String& endpoint, const Common::String& param, std::function<void()> onFailed);
    MediaState state() const { return _state; }
    std::optional<std::string> statistic(const char* name) const;

    bool hasStream(uint32_t type) const { return bool(_streams[type]); }
    bool addStream(uint32_t type, StreamMode mode, ARC_MC_RECV receive);
    void removeStream(uint32_t type);
    bool send(uint32_t type, Common::Stream data);

    void setRudpParms(ARC_MC_RUDP_PARMS parms);
    bool openRudp();
    void closeRudp();

private:
    class ArcMediaListener;
    class ArcStreamListener;
    class ArcRudpListener;
    struct RudpParms;
    struct FailureHandler;

    void onConnectResult(bool connected);

    const ARC_MC_ID _id;
    Common::Handle<Client::MediaSession> _session;
    std::atomic<MediaState> _state = MediaState::Idle;
    Common::Handle<FailureHandler> _onFailed;
    std::atomic<bool> _rudpOpen = false;
    std::array<Common::Handle<ArcStreamListener>, ARC_MC_STRM_TYPES> _streams;
    Common::Handle<RudpParms> _rudpParms;
};

} // namespace rtc::arc
