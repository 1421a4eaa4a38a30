#pragma once

#include "peers/cloud/Cloud.h"
#include "peers/cloud/calls/CallOutbox.h"
#include "peers/cloud/media/MediaService.h"
#include "peers/cloud/services/Records.h"
#include "rtc/src/toolbox/Stopwatch.h"

namespace peers {

/// What the call server offers both parties.
struct CallOffer {
    bool video = true;
    /// "opus" or "G729".
    String voiceCodec = "opus";
    /// "H264", "H263" or, with H.264 as second choice, "VP8".
    String videoCodec = "H264";
    /// Taken by clients whose profile has it on.
    bool reliableUdp = false;
};

/// The cloud's one-to-one calls, "#CallServerEx". A client neither dials nor writes an offer, so a call begins here and
/// the offers are the server's own. The media is relayed. Any thread may use it; users are given by their user names.
/// CallServer puts it into a cloud.
class CallService final : public CallEx::CallServerExServer, public Common::AppScheduler {
public:
    explicit CallService(Cloud& cloud) : _cloud(cloud) {}
    /// Forgets all calls, so that it leaves the cloud alone from now on.
    void shutDown();

    /// Refers the caller to the callee and invites the callee, and gives the call's id. It rings until `connect`, or
    /// ends at once when the callee isn't logged in. Throws std::runtime_error when the caller isn't.
    long long place(const String& caller, const String& callee, const CallOffer& offer = {});
    /// Two calls at once, one each way. The clients give one up and answer the other; see `connected`.
    void cross(const String& first, const String& second, const CallOffer& offer = {});

    // These do nothing for an id that is no call's.

    /// Accepts on the callee's behalf.
    void connect(long long callId);
    void update(long long callId, const CallOffer& offer);
    void inform(long long callId, const String& text);
    /// The `reason` is "<kind>:<description>", or empty for a normal end.
    void hangUp(long long callId, const String& reason = {});

    /// The ids of the calls that have been accepted and not released.
    std::vector<long long> connected();

private:
    struct Party {
        String uri;
        Handle<MediaEndpoint> endpoint = {};
        rtc::Stopwatch silence = {};
    };

    struct Record {
        /// The caller, then the callee.
        std::array<Party, 2> parties;
        CallOffer offer;
        int offerVersion = 1;

        bool isConnected() const { return bool(parties[0].endpoint); }
    };

    bool accept(const Call& call, const long long& callId, const StrStrMap& props, StrStrMap& answer) override;
    bool inform(const Call& call, const long long& callId, const StrStrMap&) override;
    bool release(const Call& call, const long long& callId, const StrStrMap& props) override;
    void onSchd() override;

    // The lock is held for all below.

    bool isLoggedIn(const Party& party) const;
    /// Throws unless the request comes from a party of that call.
    Party& partyOf(const Call& call, long long callId);
    CallOutbox& outboxOf(const Party& party);

    long long refer(const String& caller, const String& callee, const CallOffer& offer);
    void invite(long long callId);
    bool openRelay(Record& record);
    void tellAccepted(long long callId, const Party& party, const String& description);
    /// Tells each party, except the user who has released the call.
    void end(long long callId, const StrStrMap& props, const String& releasedBy = {});

    Cloud& _cloud;
    std::mutex _mutex;
    std::map<long long, Record> _calls;
    /// By URI.
    std::map<String, CallOutbox> _outboxes;
    long long _lastId = 5000;
};

} // namespace peers
