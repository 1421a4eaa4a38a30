#pragma once

#include "app/data/Room.h"
#include "app/rooms/conference/ConferenceService.h"
#include "app/rooms/model/RoomMember.h"
#include "app/rooms/services/Latecomers.h"
#include "app/rooms/socket/RoomSocket.h"
#include "app/shell/meeting/RoomService.h"

namespace mirovo {

enum class RoomState { Idle = 0, Serving = 1, Paused = 2, Stopped = 3 };

/// What the host's and the guest's side of a meeting share: the way in and out, and one table of members that is merged
/// from the booking, the room socket and the conference. It knows no screen, and goes on without one.
///
/// However the visit ends (an exit, a failed entry, a lost conference, or the service's release), the devices are off,
/// the conference is left, the socket is closed and no timer runs. Outside a visit the operations do nothing.
class BaseRoomService : public RoomService, public std::enable_shared_from_this<BaseRoomService> {
public:
    using Echo = Signal<Ref<RoomMessage>>;

    ~BaseRoomService() override;

    /// Turns the devices on at the call. The signal joins the conference, logs in to the room socket and sends once.
    virtual Signal<Unit> enterRoom(const Ref<Room>& room);
    Signal<Unit> exitRoom() override;
    Signal<QString> endNotice() const override;
    Signal<QString> lossNotice() const override;
    Signal<QString> statusNotice() const override;
    bool switchCamera();

    /// Null until it has entered, and after the visit.
    Ref<Room> room() const;
    /// Only in a room.
    qint64 bookedSeconds() const;
    /// Whether the meeting goes on in that room.
    bool isInMeeting() const { return room() && ending() == RoomAction::None; }
    /// The guests in the order of their booking, then the host. They stay after the visit.
    const Refs<RoomMember>& members() const { return _members; }
    /// Null for somebody outside the booking.
    Ref<RoomMember> member(const QString& userId) const;
    Ref<RoomMember> myself() const { return member(_userId); }

    Property<RoomState> state;
    Property<qint64> serviceDuration; ///< Seconds served.
    Property<qint64> pauseDuration;   ///< Seconds of the present pause.
    /// What the meeting has ended with: Stop, Timeout or, for a guest, CreateRoom, after which the room has another
    /// conference than ours, and which one of the others may follow. From then on the devices are off and the clock
    /// stands, whether a screen is open or not. The user has yet to leave.
    Property<RoomAction> ending;
    /// For 3 s a tick of the host's clock has been due over the room socket, on which the host hears them too.
    Property<bool> isClockSilent;

    // What the user has chosen to see. The service only keeps it, for a screen that comes back to the meeting.
    Property<bool> isPreviewHidden;
    Property<bool> isPowerSaving;

    // Around the change of a member's `confInfo`.
    Subject<Ref<RoomMember>> onMemberWillJoinSig;
    Subject<Ref<RoomMember>> onMemberDidJoinSig;
    Subject<Ref<RoomMember>> onMemberWillLeaveSig;
    Subject<Ref<RoomMember>> onMemberDidLeaveSig;
    /// The messages that concern a screen.
    Subject<Ref<RoomMessage>> onReceiveMessageSig;
    /// The room socket was lost, and is back: it is known again who else is on it.
    Subject<> onSocketIsBackSig;
    /// The conference is lost, for this MTC_CONF_REASON, and the visit is over.
    Subject<int> onDidLeaveErrorSig;

protected:
    /// Of served time, or of a pause. So often the host's phone reports to the API server.
    static constexpr qint64 ReportSeconds = 60;

    /// The order is for asking the service about the room.
    BaseRoomService(QString orderId, XKSocketManager& socketManager);

    const QString& orderId() const { return _orderId; }

    /// Sends the URI of the conference to join.
    virtual Signal<QString> findConference(const Ref<Room>& room) = 0;
    /// The last step of entering.
    virtual void prepareRoom();
    /// Somebody is on the room socket, and may have missed or outlived what was said before: a member who has just
    /// logged in, or each who is there when we have. All who come or come back lead here, so nothing is repeated
    /// elsewhere.
    virtual void tellHowThingsStand(const Ref<RoomMember>& member) = 0;
    /// Whether the screens are to get the message.
    virtual bool handleMessage(const RoomMessage& message);
    /// The MTC_CONF_MEDIA that the room is to pass on of this member.
    virtual uint32_t forwardedMediaOf(const RoomMember& member) const = 0;
    virtual void onPauseTick() {}
    /// The meeting is over, and `ending` says why. The user is told the usual text for that reason, unless there is
    /// a `notice`.
    void end(RoomAction reason, const QString& notice = {});
    /// Ends the visit.
    virtual void reset();

    // For a visit only.
    ConferenceService& confService() const;
    /// Subscriptions and timers that end with the visit.
    DisposeBag& visitBag() const;
    bool isHost(const QString& userId) const;
    /// To the room socket's server.
    bool isConnected() const { return _socketManager.socketStatus() == XKSocketManager::Status::Connected; }

    Echo sayToAll(RoomAction action, qint64 content = 0);
    /// To somebody who is not on the socket nothing is sent, and the signal completes without a value.
    Echo sayTo(const Ref<RoomMember>& member, RoomAction action, qint64 content = 0);

    /// Sends once for every second that passes. Seconds that the main thread was too busy for are sent late; but a gap
    /// longer than `longestGap`, in which the program must have stood still, counts as one second.
    static Signal<Unit> timerSignal(MainQueue::Duration longestGap = MainQueue::Duration::max());
    /// The meeting has one clock, which counts either served or paused seconds; starting it ends the count before.
    void startTimer(const Signal<Unit>& ticks, std::function<void()> onTick);
    void startTimerForPause();
    void stopTimer();
    bool isTimerRunning() const { return !_timer.isDisposed(); }
    /// A tick is due: `isClockSilent` unless this is called again in time, or `stopTimer`.
    void expectTick();

    /// `signal`, but it completes when the visit ends, so its steps may use the service.
    template <class T>
    Signal<T> duringVisit(const Signal<T>& signal) const {
        return Signal<T>::defer([signal, ended = std::weak_ptr(_visitEnded)] {
            const auto end = ended.lock();
            return end ? signal.takeUntil(*end) : Signal<T>::empty();
        });
    }

private:
    struct Visit;

    QString status() const;
    /// Does nothing once the present visit, or the service, is gone.
    std::function<void()> resetOfThisVisit();
    void endVisit();
    /// If the stack has been logged out, logs it in and tries once more.
    Signal<Unit> joinConference();
    Signal<QJsonArray> loginSocket();
    void prepareMembers();
    void prepareSocketMembers(const QJsonArray& clientList);
    void prepareConferenceMembers();
    void onSocketMember(const QString& userId, const QString& socketId);
    void onLatecomer(const Latecomers::Guest& guest);
    void onConferenceMember(const Ref<ConfMember>& participant);
    void onConferenceLeave(const Ref<RoomMember>& leaving);
    void socketListener();
    void confListener();
    void receive(const Ref<RoomMessage>& message);
    void forwardMember(const RoomMember& member);

    const QString _orderId;
    XKSocketManager& _socketManager;
    QString _userId;
    Refs<RoomMember> _members;
    std::unique_ptr<Visit> _visit;
    std::shared_ptr<Subject<>> _visitEnded;
    QString _endNotice;
    Disposable _timer;
    Disposable _silence;
};

} // namespace mirovo
