#pragma once

#include "Common/Descriptor.h"
#include "Common/Endpoint.h"
#include "Common/NetAddr.h"
#include "peers/link/Way.h"

#include <functional>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <thread>

namespace peers {

/// The network between one client and its servers, as a relay of UDP and TCP that can lose, delay and narrow. It stands
/// in for each server at the same port of another loopback address, where the client's setting "rtc.host_maps" sends
/// it. So all that the client sends and gets passes it: login, signalling and media. It runs in real time.
class ClientLink {
public:
    /// Throws std::runtime_error when it can't listen.
    explicit ClientLink(const std::vector<Common::Endpoint>& servers);

    /// For the client's setting "rtc.host_maps".
    std::string hostMaps() const;
    /// From any thread. While the link is out, a TCP connection can be opened, but carries nothing.
    void setFaults(const LinkFaults& faults);

private:
    using Socket = std::shared_ptr<Common::Descriptor>;
    /// Called when its socket can be read; false ends the watch.
    using Reader = std::function<bool()>;

    struct Watch {
        Socket socket;
        Reader read;
        bool isStream = false;
    };

    void relayDatagrams(const Socket& front, const Common::net_addr& server);
    void relayAnswers(const Socket& back, const Socket& front, const Common::net_addr& client);
    void acceptConnections(const Socket& listener, const Common::net_addr& server);
    void relayStream(const Socket& from, const Socket& to, Way& way);

    void run(const std::stop_token& stop);
    void sendWhatIsDue();
    void readWhatArrives();

    std::map<Common::String, Common::String> _standIns;
    std::mutex _mutex;
    LinkFaults _newestFaults;

    // These belong to the thread.
    LinkFaults _faults;
    Way _up;
    Way _down;
    std::list<Watch> _watches;
    std::multimap<Way::Time, std::function<void()>> _underWay;
    std::jthread _thread;
};

} // namespace peers
