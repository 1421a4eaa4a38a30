#pragma once

#include "rtc/external/src/Client/FileCursor.h"
#include "rtc/external/src/Client/MediaSession.h"
#include "rtc/src/toolbox/Bytes.h"

#include <atomic>
#include <functional>
#include <memory>

namespace Lumarc {

/// The room client's way to one room: a media session, with the signalling on file stream 0 and the media as datagrams
/// of stream 1. It is started and stopped on the main thread, once; any thread may send. The session holds it until
/// the stop.
class RseConfTc final : public Client::MediaListener, public Client::StreamListener, public Client::FileListener {
public:
    /// Gets the reason text of a failure.
    using OnConnected = std::function<void(bool connected, const Common::String& reason)>;

    /// `onConnected` runs on the main thread, and only while `owner` lives and the transport isn't stopped: once, and
    /// again with a failure when the endpoint doesn't know us any more. After a failure the transport is stopped.
    RseConfTc(std::string roomId, std::weak_ptr<void> owner, OnConnected onConnected)
        : _roomId(std::move(roomId)), _owner(std::move(owner)), _onConnected(std::move(onConnected)) {}

    bool TcStart(const Common::String& endpoint, const Common::String& ticket);
    void TcStop();
    bool isConnected() const { return _state == Connected; }

    /// Both drop what comes while the transport isn't connected.
    void TcSendSignal(rtc::ByteSpan text);
    void TcSendMedia(rtc::ByteSpan datagram);

private:
    enum State { Idle, Connecting, Connected };

    void onConnectResult(bool connected, const Common::StrSet&, const Common::StrStrMap&) override;
    void onRecvData(unsigned char index, const Common::Stream& datagram) override;
    void onRecvData(long long position, const Common::Stream& text) override;
    /// Signalling is pushed, since an idle stream asks for data only every two seconds.
    void onSendData(long long, Common::Stream&) override {}

    void takeConnectResult(bool connected, const Common::String& reason);
    void takeSignal(long long position, const Common::Stream& text);

    const std::string _roomId;
    const std::weak_ptr<void> _owner;
    const OnConnected _onConnected;
    std::atomic<State> _state = Idle;
    Common::Handle<Client::MediaSession> _session;
    /// The main thread's.
    Client::FileCursor _received;
};

} // namespace Lumarc
