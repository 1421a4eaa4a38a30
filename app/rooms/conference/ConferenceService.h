#pragma once

#include "app/base/MainQueue.h"
#include "app/base/Subject.h"
#include "app/rooms/model/ConfMember.h"
#include "rtc/sessions/names/MtcConfNames.h"
#include "rtc/src/util/Json.h"

namespace mirovo {

/// One visit to a real-time conference: its requests as signals, and the table of its participants. Microphone,
/// playback and camera are on for as long as it lives, and it leaves the conference at the latest when it goes.
///
/// A request is made when its signal is subscribed to, which must be while the service lives. It sends one value or
/// fails with its `roomError`. A subscriber may destroy the service.
class ConferenceService {
public:
    struct Created {
        QString uri;
        QString number;
    };
    struct Found {
        QString uri;
        QString title;
        bool isVideo = false;
    };

    /// Sends once the user's real-time account is logged in, which another phone may have logged out.
    static Signal<Unit> loginWithUsername(const QString& username, const QString& password);
    static bool isLoggedIn();
    static void logout();

    explicit ConferenceService(QString userId);
    ~ConferenceService();

    // These two wait for a login that is under way, and are made whatever comes of it.
    Signal<Created> createConferenceWithTitle(const QString& title, const QString& password,
                                              const QString& publishAddr);
    /// Fails with `HostNotThere` if the cloud says that there is none of that number.
    Signal<Found> queryConference(const QString& number);
    /// Sends the participants, ourselves included. An empty password stands for the default one.
    Signal<Refs<ConfMember>> joinConference(const QString& uri, const QString& password);
    /// Sends the reason.
    Signal<int> leaveConference();

    /// The first value of `login`, a wait for the stack's login, or `error` if there is none in time. A visit spends no
    /// more than 15 s on such waits.
    Signal<Unit> withinLoginTime(const Signal<Unit>& login, const Error& error);

    /// It stops at the first device that fails.
    bool openDevice();
    bool closeDevice();
    /// False when the other camera doesn't open at once. It is the one in use all the same, and is seen when it does.
    bool switchCamera();

    // `media` has the bits of MTC_CONF_MEDIA.
    bool startSendMediaType(uint32_t media);
    bool stopSendMediaType(uint32_t media);
    bool startForward(ConfMember& member, uint32_t media);
    bool stopForward(ConfMember& member, uint32_t media);
    bool requestVideo(const ConfMember& member);

    uint32_t sendingMediaType() const { return _sendingMediaType; }
    bool isDeviceReady() const { return _deviceReady; }
    const Refs<ConfMember>& members() const { return _members; }

    // The table is up to date when these send.
    Signal<Ref<ConfMember>> onMemberJoinConfSig() const { return _memberJoined; }
    Signal<Ref<ConfMember>> onMemberLeaveConfSig() const { return _memberLeft; }
    /// The MTC_CONF_REASON for which we are in the conference no more.
    Signal<int> onDidLeaveConfSig() const { return _didLeave; }
    /// The members whose `volume` has changed.
    Signal<Refs<ConfMember>> onVolumeChangedSig() const { return _volumesChanged; }

private:
    template <class T>
    Signal<T> afterLogin(const Signal<T>& request, const Error& error);
    /// Calls `handle` for the notifications of that name that concern our conference.
    void observe(const char* name, void (ConferenceService::*handle)(const rtc::Json&));
    void onMemberJoined(const rtc::Json& info);
    void onMemberLeft(const rtc::Json& info);
    void onVolumeChanged(const rtc::Json& info);
    void onDidLeave(const rtc::Json& info);
    Refs<ConfMember> onJoinOk(const rtc::Json& info);
    bool isOurs(const rtc::Json& info) const;

    Ref<ConfMember> memberWithUri(const rtc::Json& info) const;
    void addMember(const Ref<ConfMember>& member);
    void removeMember(const Ref<ConfMember>& member);
    void resetMembers(const Refs<ConfMember>& members);
    /// Starts the live push if the member is the one who delivers it.
    bool startCdnFor(const ConfMember& member);
    bool setCapture();
    bool command(const char* name, const ConfMember& member, rtc::Json::Object parameters);

    const QString _userId;
    /// Set when the first wait for a login begins.
    std::optional<MainQueue::Duration> _loginDeadline;
    MTC_CONF_ID _confId = MTC_CONF_NONE;
    bool _mustLeave = false;
    bool _deviceReady = false;
    uint32_t _sendingMediaType = 0;
    Refs<ConfMember> _members;
    Ref<ConfMember> _myself;
    Subject<Ref<ConfMember>> _memberJoined;
    Subject<Ref<ConfMember>> _memberLeft;
    Subject<int> _didLeave;
    Subject<Refs<ConfMember>> _volumesChanged;
    Subject<> _released;
    DisposeBag _bag;
};

} // namespace mirovo
