#include "app/rooms/screens/host/BaseSellerRoomVC.h"

#include "app/base/Combine.h"
#include "app/data/Schedule.h"
#include "app/rooms/services/MeetingEnd.h"
#include "app/shell/text/DateUtil.h"

namespace mirovo {

namespace {

/// The second tap of a double tap would undo the first.
constexpr auto RestAfterChange = 1s;

} // namespace

BaseSellerRoomVC::BaseSellerRoomVC(route::Meeting meeting) : BaseRoomVC(std::move(meeting), RoomService::Role::Seller) {
    action("doRoomSate:", &BaseSellerRoomVC::doRoomSate);
}

void BaseSellerRoomVC::handleRoomInfo() {
    BaseRoomVC::handleRoomInfo();
    service().serviceDuration.signal().subscribe(bag(), [this](qint64 served) { followClock(served); });
    service().pauseDuration.signal().subscribe(bag(), [this](qint64 paused) { followPause(paused); });
    service().state.signal().subscribe(bag(), [this] { setupRoomSate(); });
    service().state.changes().subscribe(bag(), [this] { _rest = MainQueue::after(RestAfterChange, [] {}); });
    merge(service().state.signal().toUnit(), service().isClockSilent.changes().toUnit()).subscribe(bag(), [this] {
        displayTipOfState();
    });
}

void BaseSellerRoomVC::followClock(qint64 served) {
    if (_ending)
        return;
    const qint64 booked = sellerService().bookedSeconds();
    _toEnd = _toEnd || served + SellerRoomService::WarningSeconds > booked;
    _ending = served > booked;
    setupRoomSate();
    displayCurrentTime(served, _ending);
    if (_ending)
        doStopConferenceAction();
}

void BaseSellerRoomVC::followPause(qint64 paused) {
    _pauseTimeLabel->setText(DateUtil::stringWithSeconds(paused));
    // Not left to the echo of the time-out: the room may have been minimised then, or the socket down.
    if (paused >= Schedule::LongestPause)
        quitFromRoom(TimeoutText);
}

void BaseSellerRoomVC::setupRoomSate() {
    const auto setFace = [this](const char* image, const char* caption) {
        _countdownBtn->setImage(imageNamed(image));
        _countdownLabel->setText(caption);
    };
    const RoomState state = service().state();
    if (state == RoomState::Stopped || (state == RoomState::Serving && _toEnd))
        setFace("icn_tv_on_off", "结束计时");
    else if (state == RoomState::Serving)
        setFace("icn_tv_pause", "暂停计时");
    else
        setFace("icn_tv_clock", "开始计时");
    _pauseTimeLabel->setVisible(state == RoomState::Paused);
}

void BaseSellerRoomVC::displayTipOfState() {
    const RoomState state = service().state();
    if (service().isClockSilent())
        displayTip("网络不稳定，请稍候");
    else if (service().room() && (state == RoomState::Idle || state == RoomState::Paused))
        displayTip("开始计时后，对方才能看到和听到你");
    else
        displayTip("");
}

void BaseSellerRoomVC::doRoomSate() {
    if (!_rest.isDisposed())
        return;
    switch (service().state()) {
    case RoomState::Idle:
        return doRoomStateSignal(sellerService().start());
    case RoomState::Serving:
        return _toEnd ? doStopConference() : doRoomStateSignal(sellerService().pause());
    case RoomState::Paused:
        return doRoomStateSignal(sellerService().resume());
    case RoomState::Stopped:
        return;
    }
}

void BaseSellerRoomVC::doRoomStateSignal(const Signal<Unit>& transition) {
    whileLoading(transition).subscribe(bag(), {}, [this](const Error& error) {
        HUDUtil::showToastView(nullptr, error.displayText());
        handleErrorCode(error);
    });
}

void BaseSellerRoomVC::doStopConference() {
    Alert::confirm(AlertTitle, "确定结束本次交流", "取消", "确定").subscribe(bag(), [this] {
        // The time may have run out while the question was open.
        if (!_ending)
            doStopConferenceAction();
    });
}

void BaseSellerRoomVC::doStopConferenceAction() {
    sellerService().stop().start();
    recordEnd(meeting().currentRoom);
    quitFromRoom(EndedText);
}

} // namespace mirovo
