#pragma once

#include "app/rooms/conference/VideoView.h"
#include "app/rooms/screens/bubbles/BubbleView.h"
#include "app/rooms/services/BaseRoomService.h"
#include "app/shell/routes/Routes.h"
#include "app/ui/Screen.h"

namespace mirovo {

/// What the four room screens share. When it loads, it picks up the service that is running for its meeting, or else
/// makes one and enters. The service outlives the screen only when the screen is minimised.
class BaseRoomVC : public ViewController {
public:
    ~BaseRoomVC() override;

protected:
    static constexpr auto AlertTitle = "温馨提示";

    BaseRoomVC(route::Meeting meeting, RoomService::Role role);

    virtual std::shared_ptr<BaseRoomService> makeService() const = 0;
    /// Binds the screen to the service, once that is in the room.
    virtual void handleRoomInfo();
    virtual void memberDidJoin(const RoomMember&) {}
    virtual void memberDidLeave(const RoomMember&) {}

    const route::Meeting& meeting() const { return _meeting; }
    BaseRoomService& service() const { return *_service; }
    VideoView& backgroundView() const { return *_backgroundView; }

    void displayCurrentTime(qint64 seconds, bool timeout);
    /// In place of an empty one the line tells of a missing microphone, or is hidden.
    void displayTip(const QString& tip);
    void displayNotice(const QString& text);
    void displayBubbleObj(const QString& userId, const QString& tip, BubbleCellObjet::Status status = {});

    void handleErrorCode(const Error& error);
    /// Says why the meeting is over; at the user's tap it leaves the room and closes. Only the first reason is told.
    void quitFromRoom(const QString& text);
    /// Minimises the room.
    virtual void doBackAction();

    void viewDidLoad() override;
    void viewWillAppear() override;
    void viewWillDisappear() override;

private:
    /// Whether the screen has been brought back to a room in which the meeting still goes on.
    bool isRunning() const;
    void attachOrEnter(bool isReopened);
    void enter(const Signal<Ref<Room>>& record);
    /// For a room that was lost while it was minimised, and one whose end is about to be recorded.
    Signal<Ref<Room>> presentRecord();
    void handleSocketMsg(const RoomMessage& message);
    qint64 minutesLeft() const;
    void releaseService();
    /// Keeps the screen on from now, but not after the meeting, nor when nothing happens for long: the host may never
    /// start.
    void keepAwake();
    void letSleep();
    /// Whoever has the meeting left, this screen or the shell.
    void closeWhenLeft();
    void close();

    const route::Meeting _meeting;
    const RoomService::Role _role;
    std::shared_ptr<BaseRoomService> _service;
    QString _tip;
    bool _isQuitting = false;
    bool _isMinimised = false;
    Disposable _vigil;
    Outlet<VideoView> _backgroundView{this, "backgroundView"};
    Outlet<BubbleView> _bubleView{this, "chatView"};
    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<Label> _timeLabel{this, "timeLabel"};
    Outlet<Label> _tipLabel{this, "tipLabel"};
};

} // namespace mirovo
