#pragma once

#include "app/rooms/services/BaseRoomService.h"

namespace mirovo {

/// A guest's side of a meeting. It has no clock of its own but follows the host's, and sends sound and picture only
/// when the host says so.
class BuyerRoomService : public BaseRoomService {
public:
    struct Options {
        /// For a one-to-one room: send sound and picture whenever the host's clock runs.
        bool sendOnStartService;
        QString orderId;
    };

    explicit BuyerRoomService(Options options = {}, XKSocketManager& socketManager = XKSocketManager::sharedInstance());

    // These go out at the call.
    /// Whoever has the floor already only sees that they do.
    Echo requestSpeak();
    Echo endSpeak();
    /// Without a word to the others.
    void lowerHand();

    /// The seconds for which the host's clock has not been heard, at each full minute of them.
    Subject<qint64> onOfflineSig;

private:
    Signal<QString> findConference(const Ref<Room>& room) override;
    void prepareRoom() override;
    void tellHowThingsStand(const Ref<RoomMember>& member) override;
    bool handleMessage(const RoomMessage& message) override;
    uint32_t forwardedMediaOf(const RoomMember& member) const override;

    Ref<RoomMember> host() const { return member(room()->user()->accountId()); }
    bool isForAnotherGuest(const RoomMessage& message) const;
    void onUpdateDuration(qint64 seconds);
    void onRespondSpeak(bool granted);
    void onClock(bool isRunning);
    void onHostIsSilent();
    void setSpeakState(SpeakState speakState);
    void setDue(uint32_t media, bool isDue);
    /// Whatever decides about what we send leads here.
    void sendWhatIsDue();
    void onServicePause();
    void onCreateRoom();
    void checkOrderState();
    /// Though the service calls the meeting over.
    bool mayGoOn() const;
    void checkPause();
    /// From then on only the host's word of the end itself counts.
    void onEnd(RoomAction action);
    void startTimeForOffline();
    void checkThatHostIsHere();

    const bool _sendOnStartService;
    /// What we have said last. `speakState` follows when that comes back.
    SpeakState _saidState = SpeakState::None;
    /// The host has heard that we speak or ask to, and perhaps not that this is over.
    bool _isNoticed = false;
    /// One of our connections to the room socket has ended since we or the host logged in last. A host of another make
    /// may then know none of ours, and say to all what is meant for us.
    bool _isForgotten = false;
    /// The media to send while the host is there: by their word in a group, by the clock in a meeting for two.
    uint32_t _due = 0;
    bool _isClockRunning = false;
    Disposable _hostsFirstWord;
    qint64 _offlineDuration = 0;
    /// Seconds for which we have been on the room socket without a break.
    qint64 _onlineDuration = 0;
    /// Seconds in which the host's clock ran while the host was not in our conference.
    qint64 _elsewhereDuration = 0;
    Disposable _orderCheck;
};

} // namespace mirovo
