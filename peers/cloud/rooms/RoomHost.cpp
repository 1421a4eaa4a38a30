#include "peers/cloud/rooms/RoomHost.h"

#include "peers/cloud/media/MediaService.h"
#include "peers/cloud/services/CloudState.h"
#include "rtc/external/src/Client/FileCursor.h"

#include <future>

using Common::Stream;

namespace peers {
namespace {

constexpr unsigned char SignalStream = 0;
constexpr unsigned char MediaStream = 1;
constexpr std::chrono::milliseconds TickInterval{10};
constexpr int64_t CheckIntervalMs = 500;
constexpr int64_t TicketLifeMs = 60'000;

} // namespace

/// Hands what happens at one endpoint to the host's thread. It may outlive the host, whose queue then runs nothing.
class RoomHost::Listener final : public ServiceEndpoint::Listener,
                                 public Client::StreamListener,
                                 public Client::FileListener {
public:
    Listener(RoomHost& host, LinkId id) : _host(&host), _queue(host._queue), _id(id) {}

    const String ticket = makeSecret();

private:
    bool admits(const String& shown) override { return shown == ticket; }

    void onConnected(ServiceEndpoint& endpoint) override {
        endpoint.streams().openFileStream(SignalStream, 0, this);
        endpoint.streams().openStream(MediaStream, this);
    }

    void onClosed(ServiceEndpoint&) override {
        post([host = _host, id = _id] { host->onClosed(id); });
    }

    void onSendData(long long, Stream&) override {}

    void onRecvData(long long position, const Stream& piece) override {
        if (const Stream text = _received.takeNew(position, piece); !text.empty())
            post([host = _host, id = _id, text] { host->onText(id, text); });
    }

    void onRecvData(unsigned char, const Stream& datagram) override {
        post([host = _host, id = _id, datagram] { host->onDatagram(id, datagram); });
    }

    void post(std::function<void()> work) const {
        if (const auto queue = _queue.lock())
            queue->post(std::move(work));
    }

    RoomHost* const _host;
    const std::weak_ptr<rtc::MainQueue> _queue;
    const LinkId _id;
    Client::FileCursor _received;
};

RoomHost::RoomHost(MediaService& media) : _media(media) {}

RoomHost::~RoomHost() {
    _thread.reset();
}

void RoomHost::post(std::function<void()> work) {
    _queue->post([this, work = std::move(work)] {
        work();
        deliver();
    });
}

void RoomHost::openRoom(const std::string& roomId, const RoomSettings& settings) {
    post([=, this] { _server.openRoom(roomId, settings); });
}

void RoomHost::closeRoom(const std::string& roomId) {
    post([=, this] { _server.closeRoom(roomId); });
}

void RoomHost::kick(const std::string& roomId, const std::string& member) {
    post([=, this] { _server.removeMember(roomId, member, "kick"); });
}

RoomHost::Admission RoomHost::admit(const std::string& roomId, const std::string& member,
                                    std::function<bool()> isLoggedIn) {
    const LinkId id = ++_lastLinkId;
    const auto listener = Common::makeHandle<Listener>(*this, id);
    const Link link{roomId, member, std::move(isLoggedIn), _media.openEndpoint(listener)};
    post([=, this] {
        applyOutage(_links[id] = link);
        keepTicking();
    });
    return {link.endpoint->objectId(), listener->ticket};
}

std::vector<std::string> RoomHost::members(const std::string& roomId) {
    const auto answer = std::make_shared<std::promise<std::vector<std::string>>>();
    auto future = answer->get_future();
    post([=, this] { answer->set_value(_server.members(roomId)); });
    return future.get();
}

void RoomHost::setFaults(const std::string& member, const RoomFaults& faults) {
    post([=, this] { _server.setFaults(member, faults); });
}

void RoomHost::setOutage(const std::string& member, bool isOut) {
    post([=, this] {
        isOut ? void(_outages.insert(member)) : void(_outages.erase(member));
        for (const auto& [id, link] : _links)
            applyOutage(link);
    });
}

void RoomHost::applyOutage(const Link& link) const {
    for (const auto way : {MediaEndpoint::EndpointWay, MediaEndpoint::ContentWay})
        link.endpoint->leg(way).setDead(_outages.contains(link.member));
}

void RoomHost::onText(LinkId id, const Stream& text) {
    const auto found = _links.find(id);
    if (found == _links.end())
        return;
    Link& link = found->second;
    link.hasSpoken = true;
    _seats[{link.roomId, link.member}] = id;
    _server.receiveText(link.member, link.roomId, text.view());
    deliver();
}

void RoomHost::onDatagram(LinkId id, const Stream& datagram) {
    if (const auto found = _links.find(id); found != _links.end())
        _server.receiveDatagram(found->second.member, found->second.roomId, datagram.bytes());
    deliver();
}

void RoomHost::onClosed(LinkId id) {
    const auto link = _links.extract(id);
    if (link && std::erase_if(_seats, [id](const auto& seat) { return seat.second == id; }))
        _server.removeMember(link.mapped().roomId, link.mapped().member, "timeout");
    deliver();
}

void RoomHost::deliver() {
    for (const RoomDelivery& delivery : _server.takeDeliveries()) {
        const auto seat = _seats.find({delivery.roomId, delivery.member});
        if (seat == _seats.end())
            continue;
        Client::StreamTable& streams = _links.at(seat->second).endpoint->streams();
        const Stream data(delivery.data.data(), int(delivery.data.size()));
        delivery.isSignal ? streams.sendFileData(SignalStream, data) : streams.sendData(MediaStream, data);
    }
}

/// Without links the thread sleeps.
void RoomHost::keepTicking() {
    if (_links.empty() || std::exchange(_isTicking, true))
        return;
    _queue->postAt(rtc::monotonicTime() + TickInterval, [this] {
        _isTicking = false;
        _server.process();
        deliver();
        if (_sinceCheck.restartAfter(CheckIntervalMs))
            closeAbandonedLinks();
        keepTicking();
    });
}

void RoomHost::closeAbandonedLinks() {
    for (const auto& [id, link] : _links) {
        if (!link.isLoggedIn() || (!link.hasSpoken && link.age.elapsed() > TicketLifeMs))
            link.endpoint->close();
    }
}

} // namespace peers
