#pragma once

#include "rtc/external/src/Client/media/MediaStream.h"

#include <array>
#include <mutex>

namespace Client {

/// The streams of one end of a session, by index; MediaSession.h tells what the operations promise. Any thread may
/// use it, and only opening takes a lock.
class StreamTable {
public:
    StreamTable(Common::Handle<Mpath::MpathSelector> selector, Common::Handle<Common::Application> application,
                Common::Handle<Common::NetDriver> netDriver)
        : _selector(std::move(selector)), _application(std::move(application)), _netDriver(std::move(netDriver)) {}

    bool openStream(unsigned char index, const Common::Handle<StreamListener>& listener);
    bool openFileStream(unsigned char index, long long startPos, const Common::Handle<FileListener>& listener);
    bool openRealStream(unsigned char index, int startKbps, int maxKbps, const Common::Handle<RealListener>& listener);
    void closeStream(unsigned char index);
    /// After the selector was closed.
    void closeAll();

    bool sendData(unsigned char index, const Common::Stream& packet) { return _selector->send(index, packet); }
    bool sendFileData(unsigned char index, const Common::Stream& data);
    bool sendRealData(unsigned char index, const Common::Stream& data);
    void recvData(unsigned char index, const Common::Stream& packet);

    long long getFileSendPos(unsigned char index);
    long long getFileRecvPos(unsigned char index);
    bool isFileTimeout(unsigned char index);
    /// That of every stream, in the order of their indexes.
    Common::String getStatus();

private:
    bool isFree(unsigned char index) const { return !_selector->isClosed() && !_streams[index]; }

    template <class Kind>
    Common::Handle<Kind> find(unsigned char index) const {
        return Common::Handle<Kind>::dynamicCast(_streams[index]);
    }

    const Common::Handle<Mpath::MpathSelector> _selector;
    const Common::Handle<Common::Application> _application;
    const Common::Handle<Common::NetDriver> _netDriver;
    std::mutex _openMutex;
    std::array<Common::Handle<MediaStream>, 256> _streams;
};

} // namespace Client
