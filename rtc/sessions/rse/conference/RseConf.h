#pragma once

#include "rtc/sessions/names/MtcConfNames.h"
#include "rtc/sessions/rsd/MainThread.h"
#include "rtc/sessions/rse/conference/RseConfReqQueue.h"
#include "rtc/sessions/rse/conference/RseConfTc.h"
#include "rtc/src/client/base/VyxTypes.h"

namespace VYX {
struct VYXIAgent;
}

namespace Lumarc {

struct RseConfPartp {
    /// The room counts "paused" where the client API counts "forwarded", so these bits flip between the two.
    static constexpr uint32_t InvertedStates = MTC_CONF_STATE_FORWARD_VIDEO | MTC_CONF_STATE_FORWARD_AUDIO;

    /// 0 for an invitee who has not come.
    uint32_t roles = 0;
    /// The bits of MTC_CONF_STATE.
    uint32_t states = 0;
    std::string nick{};
};

/// Our part in one conference. Joining has three steps: the room's object in the cloud names a media endpoint, the
/// transport connects to it, and the room client enters the room over that transport. However it ends, the app is
/// told. It lives on the main thread.
class RseConf : public std::enable_shared_from_this<RseConf> {
public:
    class Owner {
    public:
        /// The owner is to call `enterRoom`, now or when the room client is free to.
        virtual void onConnected(RseConf&) = 0;
        /// The owner is to let it go, but not inside this call.
        virtual void onEnded(RseConf&) = 0;

    protected:
        ~Owner() = default;
    };

    struct Joiner {
        uintptr_t cookie = 0;
        std::string nickname;
        int roles = 0;
        std::string password;
    };

    /// `props` are those of the conference's URI.
    RseConf(Owner& owner, MTC_CONF_ID id, std::string ownUri, const Joiner& joiner, Common::StrStrMap props);
    ~RseConf();

    MTC_CONF_ID id() const { return _id; }
    const std::string& roomId() const { return _roomId; }
    const std::string& uri() const { return _uri; }
    const std::string& deliveryUri() const { return _deliveryUri; }
    const Common::Handle<RseConfTc>& transport() const { return _transport; }
    /// Also one that has ended for another reason.
    bool isLeaving() const { return _isLeaving || _hasEnded; }
    bool mayEnter() const { return _transport && _transport->isConnected() && !_hasEntered && !isLeaving(); }
    /// Whether the room client was asked to join.
    bool hasEntered() const { return _hasEntered; }

    int Join();
    void enterRoom();
    int Leave();
    int Invite(const std::vector<std::string>& userUris);

    // RseConfEvents.cpp

    void onReply(VyxEvent type, const rtc::Json& reply);
    void onEvent(VyxEvent type, const rtc::Json& event);

    // RseConfControl.cpp

    int SetPartpProp(const rtc::Json& properties);
    int StartMedia(uint32_t media);
    int StopMedia(uint32_t media);
    int StartForward(const std::string& userUri, uint32_t media);
    int StopForward(const std::string& userUri, uint32_t media);
    int StartDeliveryPush();
    int SetTitle(const std::string& title);
    int RequestVideo(const std::string& videoUri, uint32_t pictureSize, uint32_t frameRate,
                     const std::optional<std::string>& renderTag);
    int SetCapture(const std::string& capture);
    std::optional<std::string> info(const std::string& key) const;
    std::optional<std::string> roomProperty(const std::string& name) const;

private:
    /// What one of the four media requests does to an actor's states, in the room's terms.
    struct MediaChange {
        const char* name;
        uint32_t states;
        uint32_t audioBit;
        uint32_t videoBit;
        /// Under which a refusal is told.
        std::optional<MTC_CONF_EVENT> event;
    };

    Common::String property(const char* key) const;
    bool isVideo() const;

    void onJoinAnswered(int result, const rtc::Reply& reply);
    void UpdateInfo(const Common::StrStrMap& roomInfo);
    void onJoinFailed(MTC_CONF_REASON reason);
    void onLeft(MTC_CONF_REASON reason);
    void end();
    Common::StrStrMap notice(const char* kind) const;

    /// With MtcConfIdKey and MtcConfNumberKey added.
    rtc::Json identified(rtc::Json info = {}) const;
    void post(const char* name, const rtc::Json& info) const;
    void postOutcome(const char* name, MTC_CONF_EVENT event, MTC_CONF_REASON reason, rtc::Json info = {}) const;

    void onJoinOk(const rtc::Json& reply);
    void updateDeliveryUri();
    /// One notification for each actor, with the members of `more` added.
    void onActors(const char* notification, const rtc::Json& actors, const rtc::Json& more);
    void OnLeavedInd(const rtc::Json& actors);
    void OnChatInd(const rtc::Json& messages) const;
    void OnVideoStateInd(const rtc::Json& event) const;
    /// These two take in what the room says, and give it as the app is told it.
    rtc::Json updateParticipant(const std::string& userUri, const rtc::Json& actor);
    rtc::Json updateRoom(const rtc::Json& room);
    void SetProp(const std::string& name, const rtc::Json& value, rtc::Json& changes);
    rtc::Json describeParticipant(const Common::String& userUri) const;

    int changeMedia(const MediaChange& change, const std::optional<VyxActorIds>& actors, uint32_t media);
    RseConfReq::Outcome errorTeller(MTC_CONF_EVENT event);

    Owner& _owner;
    const MTC_CONF_ID _id;
    const uintptr_t _cookie;
    const int _roles;
    const std::string _ownUri;
    Common::StrStrMap _props;
    std::string _roomId;
    std::string _uri;
    std::string _deliveryUri;
    /// The media file that serves as our camera, if any.
    std::string _captureFile;
    std::map<std::string, std::string> _roomProps;
    std::map<Common::String, RseConfPartp> _participants;

    std::shared_ptr<const VYX::VYXIAgent> _agent;
    Common::Handle<RseConfTc> _transport;
    RseConfReqQueue _requests;
    bool _hasEntered = false;
    bool _isLeaving = false;
    bool _hasEnded = false;
};

} // namespace Lumarc
