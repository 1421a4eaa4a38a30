#pragma once

#include "rtc/external/src/Mpath/MpathDriver.h"

#include <functional>

namespace support {

/// A selector whose owner notes what it is told.
class SelectorEnd {
public:
    using Stream = Common::Stream;

    explicit SelectorEnd(std::initializer_list<int> paths, bool readSwap = false, bool writeSwap = false)
        : _selector(driver.createSelector(Common::makeHandle<Owner>(*this), readSwap, writeSwap)) {
        for (const int path : paths)
            _selector->addPath(path, "udp");
    }

    Mpath::MpathSelector* operator->() const { return _selector.get(); }

    void receive(Stream packet) {
        if (const auto header = Mpath::MpathHeader::takeFrom(packet))
            _selector->onRecv(*header, packet);
    }

    /// "none" where there is no such statistic.
    Common::String statistic(const Common::String& name) {
        Common::String value = "none";
        _selector->getStatistic("Mpath." + name, value);
        return value;
    }

    Mpath::MpathDriver driver;
    std::vector<Stream> sent;
    std::vector<Stream> inbox; ///< each with its index in front
    std::function<void(int path, const Stream&)> wire = [this](int, const Stream& packet) { sent.push_back(packet); };

private:
    struct Owner : Mpath::MpathListener {
        explicit Owner(SelectorEnd& end) : end(end) {}
        void onSendPacket(const Mpath::MpathHeader& header, Stream body) override {
            header.putBefore(body);
            end.wire(header.path, body);
        }
        void onRecvPacket(int, unsigned char index, const Stream& data) override {
            end.inbox.emplace_back(data).putHeadByte(index);
        }
        SelectorEnd& end;
    };

    const Common::Handle<Mpath::MpathSelector> _selector;
};

} // namespace support
