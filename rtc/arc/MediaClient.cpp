#include "rtc/arc/MediaClient.h"

#include "rtc/arc/ArcLog.h"
#include "rtc/external/src/Client/FileCursor.h"

using Common::Handle, Common::makeHandle, Common::Stream, Common::String;

namespace rtc::arc {
namespace {

constexpr unsigned char RudpIndex = ARC_MC_STRM_TYPES;
constexpr int DefaultStartKbps = 100;
constexpr int DefaultMaxKbps = 2000;

} // namespace

const char* nameOf(MediaState state) {
    constexpr const char* Names[] = {"IDLE", "CONNECTING", "CONNECTED"};
    return Names[int(state)];
}

struct MediaClient::RudpParms final : Common::Shared, ARC_MC_RUDP_PARMS {
    explicit RudpParms(ARC_MC_RUDP_PARMS parms = {}) : ARC_MC_RUDP_PARMS(std::move(parms)) {}
};

struct MediaClient::FailureHandler final : Common::Shared {
    explicit FailureHandler(std::function<void()> given) : call(std::move(given)) {}
    const std::function<void()> call;
};

class MediaClient::ArcMediaListener final : public Client::MediaListener {
public:
    explicit ArcMediaListener(std::weak_ptr<MediaClient> media) : _media(std::move(media)) {}

    void onConnectResult(bool connected, const Common::StrSet&, const Common::StrStrMap&) override {
        arcLog.trace();
        if (const auto media = _media.lock())
            media->onConnectResult(connected);
    }

private:
    const std::weak_ptr<MediaClient> _media;
};

/// One of the application's streams.
class MediaClient::ArcStreamListener final : public Client::StreamListener, public Client::FileListener {
public:
    ArcStreamListener(ARC_MC_ID id, uint32_t type, StreamMode mode, ARC_MC_RECV receive)
        : _id(id), _type(type), _mode(mode), _receive(std::move(receive)) {}

    StreamMode mode() const { return _mode; }
    void deliver(std::span<const uint8_t> data) const {
        arcLog.trace("onRecvData");
        _receive(_id, _type, data);
    }

    void onRecvData(unsigned char, const Stream& packet) override { deliver(packet.bytes()); }
    void onRecvData(long long pos, const Stream& data) override {
        if (const Stream fresh = _cursor.takeNew(pos, data); !fresh.empty())
            deliver(fresh.bytes());
    }
    void onSendData(long long, Stream&) override {}

private:
    const ARC_MC_ID _id;
    const uint32_t _type;
    const StreamMode _mode;
    const ARC_MC_RECV _receive;
    Client::FileCursor _cursor;
};

/// It lets go of the media client before it calls the application, so that a slow call-back doesn't put off a close.
class MediaClient::ArcRudpListener final : public Client::RealListener {
public:
    explicit ArcRudpListener(MediaClient& media) : _id(media._id), _media(media.weak_from_this()) {}

    void onRecvData(const Stream& data) override {
        const std::span<const uint8_t> bytes = data.bytes();
        if (bytes.empty() || bytes[0] >= ARC_MC_STRM_TYPES)
            return;
        if (const auto listener = stream(bytes[0]))
            listener->deliver(bytes.subspan(1));
    }
    void onSendReset(int kbps) override {
        arcLog.trace();
        tell(&RudpParms::onSendReset, kbps);
    }
    void onSendWantKbps(int kbps) override {
        arcLog.trace();
        tell(&RudpParms::onWantKbps, kbps);
    }
    void onRecvReset() override {
        arcLog.trace();
        tell(&RudpParms::onRecvReset);
    }

private:
    Handle<ArcStreamListener> stream(uint32_t type) const {
        const auto media = _media.lock();
        return media ? media->_streams[type] : nullptr;
    }

    Handle<RudpParms> rudpParms() const {
        const auto media = _media.lock();
        return media ? media->_rudpParms : nullptr;
    }

    template <class Callback, class... Values>
    void tell(Callback ARC_MC_RUDP_PARMS::*callback, Values... values) const {
        if (const auto parms = rudpParms(); parms && *parms.*callback)
            (*parms.*callback)(_id, values...);
    }

    const ARC_MC_ID _id;
    const std::weak_ptr<MediaClient> _media;
};

std::shared_ptr<MediaClient> MediaClient::open(ARC_MC_ID id, const Handle<Client::SessionHost>& host) {
    const auto media = std::make_shared<MediaClient>(id);
    media->_session = Client::MediaSession::create(host, makeHandle<ArcMediaListener>(media));
    if (!media->_session)
        arcLog.error("McCreate create media session.");
    return media->_session ? media : nullptr;
}

MediaClient::MediaClient(ARC_MC_ID id) : _id(id), _rudpParms(makeHandle<RudpParms>()) {
    arcLog.info("ElemCreate Media Client elem@%p.", static_cast<void*>(this));
}

MediaClient::~MediaClient() {
    closeRudp();
    for (uint32_t type = 0; type < ARC_MC_STRM_TYPES; ++type)
        removeStream(type);
    if (_session)
        _session->close();
    arcLog.info("ElemDelete Media Client elem@%p.", static_cast<void*>(this));
}

bool MediaClient::start(const String& endpoint, const String& param, std::function<void()> onFailed) {
    if (MediaState state = MediaState::Idle; !_state.compare_exchange_strong(state, MediaState::Connecting)) {
        arcLog.info("McStart id %u <%s>.", _id, nameOf(state));
        return true;
    }
    arcLog.info("McStart id %u start connect.", _id);
    _onFailed = onFailed ? makeHandle<FailureHandler>(std::move(onFailed)) : nullptr;
    if (_session->connect(endpoint, param, {}, {}))
        return true;
    _onFailed = nullptr;
    onConnectResult(false);
    return false;
}

void MediaClient::onConnectResult(bool connected) {
    const MediaState next = connected ? MediaState::Connected : MediaState::Idle;
    // A failure may come later too, when the servers have lost the session.
    MediaState before = _state;
    do {
        if (before == MediaState::Idle || before == next)
            return;
    } while (!_state.compare_exchange_weak(before, next));
    arcLog.info("onConnectResult %u state %s.", _id, nameOf(next));
    if (const auto onFailed = _onFailed; !connected && onFailed)
        onFailed->call();
}

std::optional<std::string> MediaClient::statistic(const char* name) const {
    String value;
    return _session->getStatistic(name, value) ? std::optional(value.str()) : std::nullopt;
}

bool MediaClient::addStream(uint32_t type, StreamMode mode, ARC_MC_RECV receive) {
    const auto stream = makeHandle<ArcStreamListener>(_id, type, mode, std::move(receive));
    const bool opened =
        mode == StreamMode::File ? _session->openFileStream(type, 0, stream) : _session->openStream(type, stream);
    if (opened)
        _streams[type] = stream;
    return opened;
}

void MediaClient::removeStream(uint32_t type) {
    if (const auto removed = std::move(_streams[type]))
        _session->closeStream(type);
}

bool MediaClient::send(uint32_t type, Stream data) {
    if (const MediaState state = _state; state != MediaState::Connected) {
        arcLog.error("McSend %u invalid state %s.", _id, nameOf(state));
        return false;
    }
    const auto stream = _streams[type];
    if (!stream)
        return true;
    if (stream->mode() == StreamMode::File)
        return _session->sendFileData(type, data);
    if (stream->mode() == StreamMode::Multiplexed && _rudpOpen) {
        data.putHeadByte(type);
        _session->sendRealData(RudpIndex, data);
    } else {
        _session->sendData(type, data);
    }
    return true;
}

void MediaClient::setRudpParms(ARC_MC_RUDP_PARMS parms) {
    _rudpParms = makeHandle<RudpParms>(std::move(parms));
}

bool MediaClient::openRudp() {
    if (_rudpOpen)
        return true;
    const auto parms = _rudpParms;
    if (!_session->openRealStream(RudpIndex, parms->startKbps ? parms->startKbps : DefaultStartKbps,
                                  parms->maxKbps ? parms->maxKbps : DefaultMaxKbps,
                                  makeHandle<ArcRudpListener>(*this))) {
        arcLog.error("McOpenRudp %u.", _id);
        return false;
    }
    _rudpOpen = true;
    arcLog.info("McOpenRudp %u.", _id);
    return true;
}

void MediaClient::closeRudp() {
    if (!_rudpOpen.exchange(false))
        return;
    arcLog.info("McCloseRudp %u.", _id);
    _session->closeRealStream(RudpIndex);
}

} // namespace rtc::arc
