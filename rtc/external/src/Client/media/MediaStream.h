#pragma once

#include "Common/Net.h"
#include "Common/NetStream.h"
#include "rtc/external/src/Client/MediaSession.h"
#include "rtc/external/src/Client/media/JobQueue.h"
#include "rtc/external/src/Mpath/MpathSelector.h"

// The three kinds of stream that an index can hold.
namespace Client {

class MediaStream : public virtual Common::Shared {
public:
    virtual void recvData(unsigned char index, const Common::Stream& packet) = 0;
    virtual void close() {}
    /// Its block of the session's report.
    virtual Common::String getStatus() { return {}; }
};

class MediaStreamI final : public MediaStream {
public:
    explicit MediaStreamI(Common::Handle<StreamListener> listener) : _listener(std::move(listener)) {}

    void recvData(unsigned char index, const Common::Stream& packet) override { _listener->onRecvData(index, packet); }

private:
    const Common::Handle<StreamListener> _listener;
};

/// A net stream whose packets travel as the datagrams of one index. The two hold each other until it is closed.
class OrderedStream : public MediaStream, public Common::StreamReceiver {
public:
    /// Once, before the stream is shared.
    void open(Common::NetDriver& driver, const Common::Handle<Common::Application>& application, bool realtime,
              long long startPos);
    Common::NetStream& netStream() const { return *_netStream; }

    /// On a processor, because the listener may take long: a room opens its codecs and devices there.
    void recvData(unsigned char, const Common::Stream& packet) override;
    void close() override { _netStream->close(); }
    void onWirePacket(const Common::Stream& packet) override { _selector->send(_index, packet); }

protected:
    OrderedStream(unsigned char index, Common::Handle<Mpath::MpathSelector> selector)
        : _index(index), _selector(std::move(selector)) {}

    /// The lines that both kinds have in their status, and the empty one that ends it.
    Common::String sendStatus(const Common::String& indent) const;

private:
    const unsigned char _index;
    const Common::Handle<Mpath::MpathSelector> _selector;
    Common::Handle<Common::NetStream> _netStream;
    Common::Handle<JobQueue> _arrivals;
};

class MediaFileI final : public OrderedStream {
public:
    MediaFileI(unsigned char index, Common::Handle<Mpath::MpathSelector> selector,
               Common::Handle<FileListener> listener)
        : OrderedStream(index, std::move(selector)), _listener(std::move(listener)) {}

    Common::String getStatus() override;
    void onSendData(long long pos, Common::Stream& out) override { _listener->onSendData(pos, out); }
    void onRecvData(long long pos, const Common::Stream& data) override { _listener->onRecvData(pos, data); }

private:
    const Common::Handle<FileListener> _listener;
};

class MediaRealI final : public OrderedStream {
public:
    MediaRealI(unsigned char index, Common::Handle<Mpath::MpathSelector> selector,
               Common::Handle<RealListener> listener)
        : OrderedStream(index, std::move(selector)), _listener(std::move(listener)) {}

    Common::String getStatus() override;
    void onRecvData(long long, const Common::Stream& data) override { _listener->onRecvData(data); }
    void onSendReset(int kbps) override { _listener->onSendReset(kbps); }
    void onSendWantKbps(int kbps) override { _listener->onSendWantKbps(kbps); }
    void onRecvReset() override { _listener->onRecvReset(); }

private:
    const Common::Handle<RealListener> _listener;
};

} // namespace Client
