#pragma once

#include "app/rooms/screens/BaseRoomVC.h"
#include "app/rooms/services/SellerRoomService.h"

namespace mirovo {

/// The host's control of the clock: one button starts, pauses and, in the last five minutes, ends the meeting.
class BaseSellerRoomVC : public BaseRoomVC {
protected:
    explicit BaseSellerRoomVC(route::Meeting meeting);

    SellerRoomService& sellerService() const { return static_cast<SellerRoomService&>(service()); }
    void handleRoomInfo() override;
    /// For a moment the clock's button ignores taps: they may still be meant for what stood there before, be it the
    /// same button with another caption.
    void restClockButton();

private:
    std::shared_ptr<BaseRoomService> makeService() const override {
        return std::make_shared<SellerRoomService>(meeting().orderId);
    }
    void setupRoomSate();
    void displayTipOfState();
    void doRoomSate();
    void doRoomStateSignal(const Signal<Unit>& transition);
    void doStopConference();

    Outlet<Button> _countdownBtn{this, "countdownBtn"};
    Outlet<Label> _countdownLabel{this, "countdownLabel"};
    Outlet<Label> _pauseTimeLabel{this, "pauseTimeLabel"};
};

} // namespace mirovo
