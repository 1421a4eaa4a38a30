#pragma once

#include "app/rooms/screens/BaseRoomVC.h"
#include "app/rooms/screens/PreviewControls.h"
#include "app/rooms/services/BuyerRoomService.h"

namespace mirovo {

/// A guest's view of a meeting: the host fills the screen, and no other guest is ever shown.
class BaseBuyerRoomVC : public BaseRoomVC {
protected:
    explicit BaseBuyerRoomVC(route::Meeting meeting);

    BuyerRoomService& buyerService() const { return static_cast<BuyerRoomService&>(service()); }
    void handleRoomInfo() override;

private:
    std::shared_ptr<BaseRoomService> makeService() const override;
    void memberDidJoin(const RoomMember& member) override;
    void memberDidLeave(const RoomMember&) override { displayTipOfState(); }
    void displayTipOfState();
    void displayMute();
    void doSwitchVolume();
    void doQuit();
    void doReport();

    PreviewControls _preview{this};
    Outlet<Button> _muteBtn{this, "muteBtn"};
    Outlet<Label> _muteLabel{this, "muteLabel"};
};

} // namespace mirovo
