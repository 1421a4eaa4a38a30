#pragma once

#include "Common/Containers.h"
#include "rtc/external/src/Client/media/SessionHost.h"

namespace Client {

/// Hears once whether a session has reached its endpoint; after a "false", a change of network starts the attempts
/// again, and their success is told too. Later losses and reconnects are not told, but a "false" comes when the
/// endpoint doesn't know the session any more, as after a restart, and neither a server nor the peer is heard. No lock
/// of the session is held.
class MediaListener : public virtual Common::Shared {
public:
    /// The set and the settings are those of the endpoint's reply; empty when not `connected`.
    virtual void onConnectResult(bool connected, const Common::StrSet& replySet, const Common::StrStrMap& settings) = 0;
};

// The listeners of streams are called with no lock of the session held. A call that is under way may still arrive
// after the stream was closed. File and real-time streams take in their packets on a processor, where a listener may
// take its time; what they say about sending also comes from the driver's timer and from senders, and must be quick.

/// Takes the packets of a datagram stream as they arrive, on the poll thread: it must not block, nor wait for a call.
class StreamListener : public virtual Common::Shared {
public:
    virtual void onRecvData(unsigned char index, const Common::Stream& packet) = 0;
};

class FileListener : public virtual Common::Shared {
public:
    /// The stream could send more: put the bytes from `pos` on into `out`, or leave it empty.
    virtual void onSendData(long long pos, Common::Stream& out) = 0;
    /// The next piece in order; `pos` is the position of its first byte.
    virtual void onRecvData(long long pos, const Common::Stream& data) = 0;
};

class RealListener : public virtual Common::Shared {
public:
    virtual void onRecvData(const Common::Stream& data) = 0;
    /// Sending has started, or started again, at this rate; data is refused before.
    virtual void onSendReset(int kbps) = 0;
    virtual void onSendWantKbps(int kbps) = 0;
    /// The peer's sender has started again.
    virtual void onRecvReset() = 0;
};

/// Carries the streams of one conversation between this device and the cloud, over the best of up to four paths:
/// 0 and 1 through the endpoint service, 2 straight to a content server, 3 straight to the other party.
///
/// An index holds one stream of any kind. Any thread may call, also from inside a listener. The host keeps the session
/// alive until `close`.
class MediaSession : public virtual Common::Shared {
public:
    /// `host` is the client; `listener` may be empty. Empty when the client has ended.
    static Common::Handle<MediaSession> create(const Common::Handle<SessionHost>& host,
                                               const Common::Handle<MediaListener>& listener);

    /// Releases the endpoint and ends all paths for good. The streams are to be closed first.
    virtual void close() = 0;
    /// Starts connecting to the endpoint object; the other three arguments are handed to it. False for a second call,
    /// and for an id that is empty or invalid.
    virtual bool connect(const Common::String& objectId, const Common::String& param, const Common::StrSet& set,
                         const Common::StrStrMap& map) = 0;

    // Datagram streams. Every `open` is false for an index in use and once the session is closed.
    virtual bool openStream(unsigned char index, const Common::Handle<StreamListener>& listener) = 0;
    /// Needs no open stream on this side. False without a path, and for a size outside 1 to 2918.
    virtual bool sendData(unsigned char index, const Common::Stream& packet) = 0;
    bool sendData(unsigned char index, const void* data, int len) { return sendData(index, Common::Stream(data, len)); }
    /// Closes a stream of any kind.
    virtual void closeStream(unsigned char index) = 0;

    // File streams: reliable and in order. Where the index holds none, positions are -1 and it counts as timed out.
    virtual bool openFileStream(unsigned char index, long long startPos,
                                const Common::Handle<FileListener>& listener) = 0;
    virtual long long getFileSendPos(unsigned char index) = 0;
    virtual long long getFileRecvPos(unsigned char index) = 0;
    virtual bool isFileTimeout(unsigned char index) = 0;
    virtual bool sendFileData(unsigned char index, const Common::Stream& data) = 0;
    bool sendFileData(unsigned char index, const void* data, int len) {
        return sendFileData(index, Common::Stream(data, len));
    }
    void closeFileStream(unsigned char index) { closeStream(index); }

    // Real-time streams: in order, at a rate that follows the path. Opening one turns "Mpath.SmoothSwitch" on.
    virtual bool openRealStream(unsigned char index, int startKbps, int maxKbps,
                                const Common::Handle<RealListener>& listener) = 0;
    virtual bool sendRealData(unsigned char index, const Common::Stream& data) = 0;
    bool sendRealData(unsigned char index, const void* data, int len) {
        return sendRealData(index, Common::Stream(data, len));
    }
    void closeRealStream(unsigned char index) { closeStream(index); }

    /// The "Mpath." settings and statistics of Mpath::MpathSelector, and the statistics "EndpointHost" and
    /// "ContentHost". False for other names and once closed.
    virtual void setConfig(const Common::String& name, const Common::String& value) = 0;
    virtual bool getConfig(const Common::String& name, Common::String& value) = 0;
    virtual bool getStatistic(const Common::String& name, Common::String& value) = 0;
    /// The servers, paths, streams and peer-to-peer attempts as a text for people; empty once closed.
    virtual Common::String getReport() = 0;
};

} // namespace Client
