#pragma once

#include "Common/Descriptor.h"
#include "Common/Endpoint.h"
#include "Common/NetAddr.h"
#include "peers/link/Way.h"

#include <algorithm>
#include <functional>
#include <future>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <thread>
#include <unordered_map>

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
    /// For a client that has no such map: the address that stands in for a server's host.
    std::string standInFor(const Common::String& host) const { return _standIns.at(host).str(); }

    // From any thread.

    /// While one direction or both are out, a TCP connection can be opened, but carries nothing.
    void setFaults(const LinkFaults& both) { setFaults(both, both); }
    /// Faults of what the client sends, and of what it gets.
    void setFaults(const LinkFaults& up, const LinkFaults& down);
    /// While it is cut, not even TCP's handshakes and acknowledgements pass, so the client's TCP backs off and times
    /// out.
    void setCut(bool isCut);
    /// The client moves to another network. The sockets that it has used are dead, and neither end is told; what it
    /// sends through new ones reaches the servers from another address.
    void changeAddress();
    /// The router between them has forgotten its table, and gives each of the client's UDP sockets a new port. What the
    /// servers still send to the old ones is lost. TCP connections go on, or are dead without a word.
    void renewPorts(bool breaksConnections = false);

private:
    using Socket = std::shared_ptr<Common::Descriptor>;
    /// Called when its socket can be read; false ends the watch.
    using Reader = std::function<bool()>;

    enum class Kind { Datagrams, Answers, Listener, Stream };

    struct Watch {
        Socket socket;
        Reader read;
        Kind kind;
    };

    struct Port {
        Socket socket;
        size_t datagrams = 0; ///< that the client has sent from it
    };
    using Ports = std::unordered_map<Common::net_addr, Port, Common::net_addr::Hash>;

    Socket connectedTo(const Common::net_addr& server, int type) const;
    void relayDatagrams(const Socket& front, const Common::net_addr& server);
    void relayAnswers(const Socket& back, const Socket& front, const Common::net_addr& client);
    void acceptConnections(const Socket& listener, const Common::net_addr& server);
    void relayStream(const Socket& from, const Socket& to, Way& way);

    bool isDead(const Socket& socket) const { return std::ranges::count(_dead, socket) > 0; }
    /// Neither end is told.
    void breakOff(Kind kind);

    /// Returns when the thread has done it.
    void perform(const std::function<void()>& work);
    void run(const std::stop_token& stop);
    void sendWhatIsDue();
    void readWhatArrives();

    std::map<Common::String, Common::String> _standIns;
    std::mutex _mutex;
    std::vector<std::packaged_task<void()>> _work;

    // These belong to the thread.
    bool _isCut = false;
    /// Where the servers see the client.
    Common::net_addr _address;
    Way _up;
    Way _down;
    std::list<Watch> _watches;
    /// For each server's stand-in, what each of the client's sockets has towards the server.
    std::map<Socket, Ports> _ports;
    /// These stay open, since closing one would tell its peer.
    std::vector<Socket> _dead;
    std::multimap<Way::Time, std::function<void()>> _underWay;
    std::jthread _thread;
};

} // namespace peers
