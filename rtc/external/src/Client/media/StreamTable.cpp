#include "rtc/external/src/Client/media/StreamTable.h"

using namespace Common;

namespace Client {
namespace {

constexpr int FileAckTimeoutMs = 6000;
constexpr int FileDataTimeoutMs = 30000;

} // namespace

bool StreamTable::openStream(unsigned char index, const Handle<StreamListener>& listener) {
    const std::lock_guard lock(_openMutex);
    if (!listener || !isFree(index))
        return false;
    _streams[index] = makeHandle<MediaStreamI>(listener);
    return true;
}

bool StreamTable::openFileStream(unsigned char index, long long startPos, const Handle<FileListener>& listener) {
    const std::lock_guard lock(_openMutex);
    if (!listener || !isFree(index))
        return false;
    const auto stream = makeHandle<MediaFileI>(index, _selector, listener);
    stream->open(*_netDriver, _application, /*realtime=*/false, startPos);
    _streams[index] = stream;
    return true;
}

bool StreamTable::openRealStream(unsigned char index, int startKbps, int maxKbps,
                                 const Handle<RealListener>& listener) {
    const std::lock_guard lock(_openMutex);
    if (!listener || !isFree(index))
        return false;
    _selector->setConfig("Mpath.SmoothSwitch", "1");
    const auto stream = makeHandle<MediaRealI>(index, _selector, listener);
    stream->open(*_netDriver, _application, /*realtime=*/true, /*startPos=*/-1);
    stream->netStream().setSendRate(startKbps, maxKbps);
    _streams[index] = stream;
    return true;
}

void StreamTable::closeStream(unsigned char index) {
    if (const Handle<MediaStream> stream = std::move(_streams[index]))
        stream->close();
}

void StreamTable::closeAll() {
    // An open that began before the selector was closed must not slip through.
    _openMutex.lock();
    _openMutex.unlock();
    for (std::size_t index = 0; index < _streams.size(); ++index)
        closeStream(static_cast<unsigned char>(index));
}

bool StreamTable::sendFileData(unsigned char index, const Stream& data) {
    const auto file = find<MediaFileI>(index);
    return file && file->netStream().sendData(data);
}

bool StreamTable::sendRealData(unsigned char index, const Stream& data) {
    const auto real = find<MediaRealI>(index);
    return real && real->netStream().sendData(data);
}

void StreamTable::recvData(unsigned char index, const Stream& packet) {
    if (const Handle<MediaStream> stream = _streams[index])
        stream->recvData(index, packet);
}

long long StreamTable::getFileSendPos(unsigned char index) {
    const auto file = find<MediaFileI>(index);
    return file ? file->netStream().getSendPos() : -1;
}

long long StreamTable::getFileRecvPos(unsigned char index) {
    const auto file = find<MediaFileI>(index);
    return file ? file->netStream().getRecvPos() : -1;
}

bool StreamTable::isFileTimeout(unsigned char index) {
    const auto file = find<MediaFileI>(index);
    return !file || file->netStream().isTimeout(FileAckTimeoutMs, FileDataTimeoutMs);
}

String StreamTable::getStatus() {
    String text;
    for (const Handle<MediaStream>& slot : _streams)
        if (const Handle<MediaStream> stream = slot)
            text += stream->getStatus();
    return text;
}

} // namespace Client
