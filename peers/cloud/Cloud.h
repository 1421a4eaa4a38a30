#pragma once

#include "Common/Application.h"
#include "Common/Endpoint.h"
#include "Common/ObjectAgent.h"
#include "peers/cloud/CloudFault.h"
#include "peers/cloud/services/Caller.h"

#include <memory>

namespace peers {

class Gate;
class MediaService;
class Mischief;
class RoomService;
struct CloudState;

/// The real-time cloud on loopback: access entry, routers, account sessions, the user, message, media and room
/// services. It serves from its construction to its destruction, keeps everything in memory, and may be used from any
/// thread.
///
/// An `account` is written as a client would write it: "ann", "username:ann" or "[username:ann@<domain>]".
class Cloud {
public:
    static constexpr const char* AppKey = "mirovo-loopback";
    static constexpr const char* Domain = "loopback.mirovo";

    struct Options {
        int routers = 1;
        /// The protocol and flags of every endpoint: "tcp", "stcp", "udp" ...
        Common::String protocol = "sudp -pt";
        /// Handed to every client, besides "DomainId", "AppId" and "UserEntry".
        Common::StrStrMap configs = {};
        /// The passwords of a user name that another service keeps, or none. Such a user has an account from the start,
        /// and any of the passwords logs in. It is asked on the cloud's threads.
        std::function<Common::StrVec(const Common::String& userName)> knownUsers = {};
        /// Clients then log in with a password that they get for a code of `issueAuthCode`, and with no other.
        bool authorisesByCode = false;
    };

    /// Throws std::runtime_error when it can't listen.
    Cloud() : Cloud(Options()) {}
    explicit Cloud(const Options& options);
    /// Shuts the cloud's application down.
    ~Cloud();

    /// What a client is created with: "AccessEntry:sudp -h 127.0.0.1 -p <port> ...".
    const Common::String& accessEntry() const { return _accessEntry; }
    /// The same as the app's setting "rtc.server" has it: "sudp:127.0.0.1:<port>".
    Common::String serverAddress() const;
    /// Everywhere that a client connects to: the entry, the routers and the media services.
    std::vector<Common::Endpoint> addresses() const;

    /// Hands out the endpoints of media sessions (media/MediaService.h).
    MediaService& media() const { return *_media; }

    /// The conferences, and what a test can do to them and to their members' links (rooms/RoomService.h).
    RoomService& rooms() const { return *_rooms; }

    // More services

    /// An adapter of this application listens on a free loopback port; it has to check its callers itself.
    Common::Application& application() const { return *_application; }
    /// Serves `name` ("#Group") and all below it ("#Group/7") through the routers, to clients that are logged in.
    /// `callerOf` tells the server who calls.
    void addObject(const Common::String& name, const Common::Handle<Common::ObjectServer>& server);

    // Accounts

    /// Creates an account, as the user entry would. Returns the user id; empty when the name is taken.
    Common::String createAccount(const Common::String& userName, const Common::String& password);
    /// Stands for an app's own server, which turns the nonce that a client was given into an authorisation code. Empty
    /// for another nonce.
    Common::String issueAuthCode(const Common::String& account, const Common::String& nonce,
                                 std::chrono::seconds validity);
    /// The account's properties, such as "Public.LoginInfo".
    Common::StrStrMap userProperties(const Common::String& account) const;
    /// Whether one of its sessions has a login connection.
    bool isOnline(const Common::String& account) const;
    /// The properties that the account's newest session has last sent.
    Common::StrStrMap clientProperties(const Common::String& account) const;

    // Towards a client: these reach the account's newest session.

    /// Its calls are queued, announced, fetched by the client and run on its server `identity`; they wait for as long
    /// as the session lasts. Call parameters that begin with "Notify." make the announcement a notification.
    Common::Handle<Common::ObjectAgent> relayAgent(const Common::String& account, const Common::String& identity) const;
    /// The client's own object, over the login connection (Client/ClientServers.h); empty without one.
    Common::Handle<Common::ObjectAgent> clientAgent(const Common::String& account) const;
    /// Where the session's queue of relayed requests stands; 0 without a session.
    long long requestPosition(const Common::String& account) const;
    /// An online message. Nobody hears whether it arrives.
    void pushMessage(const Common::String& account, const Common::String& name, const Common::StrStrMap& params,
                     const Common::Stream& data = {});
    /// An offline message, which is kept and announced. Returns its position, from 0 up; -1 for an unknown account.
    long long storeMessage(const Common::String& account, const Common::String& name, const Common::StrStrMap& params,
                           const Common::Stream& data = {});

    // Misbehaving. An `operation` is a method's name ("login1"); it means that method of any object behind the entry
    // or a router.

    void misbehave(const Common::String& operation, CloudFault fault);
    /// Ends all faults. Answers that are held stay so.
    void behave();
    /// Sends the answers that are held or delayed, and tells how many there were.
    int release();
    /// How many calls of the operation have arrived and been served or refused.
    int calls(const Common::String& operation) const;

    /// A router that is stopped closes its connections and every new one. It keeps its port, and the sessions last.
    void stopRouter(int index = 0);
    void startRouter(int index = 0);
    /// Closes the connections of all routers, which go on serving.
    void dropConnections();
    /// Invalidates every token, but keeps the sessions.
    void expireTokens();
    /// Whether the clients are asked every 30 seconds if they are alive, as they are from the start.
    void setCheckingAlive(bool checking);

private:
    Common::Handle<Gate> openGate(const Common::String& name);
    void openRouters(int count);
    void openEntry(Common::StrStrMap configs);
    void openRelay();
    void shutDown();

    const Common::Handle<Common::Application> _application;
    const Common::Handle<CloudState> _state;
    const Common::Handle<Mischief> _mischief;
    std::vector<Common::Handle<Gate>> _routers;
    Common::String _accessEntry;
    std::unique_ptr<MediaService> _media;
    Common::Handle<RoomService> _rooms;
};

} // namespace peers
