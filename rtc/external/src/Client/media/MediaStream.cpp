#include "rtc/external/src/Client/media/MediaStream.h"

using namespace Common;

namespace Client {

void OrderedStream::open(NetDriver& driver, const Handle<Application>& application, bool realtime, long long startPos) {
    _arrivals = makeHandle<JobQueue>(application);
    _netStream = driver.createStream(this, realtime, startPos, /*securityHead=*/false);
}

void OrderedStream::recvData(unsigned char, const Stream& packet) {
    _arrivals->add([stream = _netStream, packet] { stream->recvPacket(packet); });
}

String OrderedStream::sendStatus(const String& indent) const {
    constexpr std::pair<const char*, const char*> Lines[] = {{"Send all(kbps) : ", "Send.AllKbps"},
                                                             {"Send data(kbps): ", "Send.DataKbps"},
                                                             {"Send delay(ms) : ", "Send.DataDelay"},
                                                             {"Send loss(%)   : ", "Send.Lossrate"}};
    String text;
    for (const auto& [label, statistic] : Lines)
        text += indent + label + _netStream->getStatistic(statistic) + "\r\n";
    return text + "\r\n";
}

String MediaFileI::getStatus() {
    return "File media:\r\n" + sendStatus("   ");
}

String MediaRealI::getStatus() {
    return "Real media:\r\n    Send want(kbps): " + netStream().getStatistic("Send.WantDataKbps") + "\r\n" +
           sendStatus("    ");
}

} // namespace Client
