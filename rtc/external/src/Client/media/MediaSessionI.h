#pragma once

#include "rtc/external/src/Client/MediaSession.h"
#include "rtc/external/src/Client/media/P2pPath.h"
#include "rtc/external/src/Client/media/ServerLink.h"

namespace Client {

/// Keeps the connections to the endpoint and the content server up, and gives them to its carrier as paths. The data
/// never passes through it, nor takes its lock.
class MediaSessionI final : public MediaSession, public ClientScheduler {
public:
    using String = Common::String;
    using Stream = Common::Stream;

    MediaSessionI(Common::Handle<SessionHost> host, Common::Handle<MediaListener> listener,
                  const Common::Handle<Common::Application>& application,
                  const Common::Handle<Common::NetDriver>& netDriver);
    ~MediaSessionI() override;

    void close() override;
    bool connect(const String& objectId, const String& param, const Common::StrSet& set,
                 const Common::StrStrMap& map) override;

    bool openStream(unsigned char index, const Common::Handle<StreamListener>& listener) override {
        return _streams.openStream(index, listener);
    }
    bool sendData(unsigned char index, const Stream& packet) override { return _streams.sendData(index, packet); }
    void closeStream(unsigned char index) override { _streams.closeStream(index); }

    bool openFileStream(unsigned char index, long long startPos,
                        const Common::Handle<FileListener>& listener) override {
        return _streams.openFileStream(index, startPos, listener);
    }
    long long getFileSendPos(unsigned char index) override { return _streams.getFileSendPos(index); }
    long long getFileRecvPos(unsigned char index) override { return _streams.getFileRecvPos(index); }
    bool isFileTimeout(unsigned char index) override { return _streams.isFileTimeout(index); }
    bool sendFileData(unsigned char index, const Stream& data) override { return _streams.sendFileData(index, data); }

    bool openRealStream(unsigned char index, int startKbps, int maxKbps,
                        const Common::Handle<RealListener>& listener) override {
        return _streams.openRealStream(index, startKbps, maxKbps, listener);
    }
    bool sendRealData(unsigned char index, const Stream& data) override { return _streams.sendRealData(index, data); }

    void setConfig(const String& name, const String& value) override { _selector.setConfig(name, value); }
    bool getConfig(const String& name, String& value) override;
    bool getStatistic(const String& name, String& value) override;
    String getReport() override;

    void onSchd() override;
    void onNetworkChanged() override;
    void onClientShutdown() override { close(); }

private:
    using Attempt = ServerLink::Attempt;
    using Lock = std::unique_lock<std::mutex>;

    void callEndpoint(const Attempt& attempt);
    void callContent(const Attempt& attempt);
    void onEndpointConnected(Attempt attempt, bool succeeded, const Common::StrSet& contentKeys,
                             const Common::StrStrMap& settings);
    void onEndpointReconnected(Attempt attempt, bool succeeded);
    void onContentAnswered(Attempt attempt, bool succeeded);
    void releaseEndpoint(const Common::Handle<ServerAgent>& server);

    // These are called with the lock held.
    bool conclude(ServerLink& link, Attempt& attempt, bool succeeded, const String& logPrefix);
    void applySettings(const Common::StrStrMap& settings);
    void addEndpointPaths();
    void removeEndpointPaths();

    const Common::Handle<SessionHost> _host;
    const Common::Handle<MediaCarrier> _carrier;
    Mpath::MpathSelector& _selector;
    StreamTable& _streams;
    const Common::Handle<P2pPath> _p2p;

    std::mutex _mutex; // guards the rest
    bool _closed = false;
    Common::Handle<MediaListener> _listener;
    bool _hasToldFailure = false;

    // What `connect` was given; it never changes afterwards.
    String _objectId;
    String _connectParam;
    Common::StrSet _connectSet;
    Common::StrStrMap _connectMap;

    // What the endpoint has answered, before any attempt at the content server.
    Common::StrSet _contentKeys;
    bool _p2pAllowed = false;

    ServerLink _endpoint{_carrier};
    ServerLink _content{_carrier};
    unsigned _startTicks = 0; // of `connect`, or of the last change of network
};

} // namespace Client
