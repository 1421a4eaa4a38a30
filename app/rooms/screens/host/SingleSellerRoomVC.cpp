#include "app/rooms/screens/PreviewControls.h"
#include "app/rooms/screens/host/BaseSellerRoomVC.h"

namespace mirovo {
namespace {

/// The host of a one-to-one meeting: the guest fills the screen.
class SingleSellerRoomVC : public BaseSellerRoomVC {
public:
    using Route = route::SingleSellerRoom;

    explicit SingleSellerRoomVC(const Route& route) : BaseSellerRoomVC(route) {
        action("doCameraOff:", [this] { service().isPreviewHidden = true; });
        action("doCameraOn:", [this] { service().isPreviewHidden = false; });
        action("doSwitchMode:", [this] { service().isPowerSaving = !service().isPowerSaving(); });
    }

private:
    void handleRoomInfo() override {
        BaseSellerRoomVC::handleRoomInfo();
        const Ref<RoomMember> first = service().members().front();
        _preview.show(service(), first->userId == meeting().sellerId ? nullptr : first);
    }

    void memberDidJoin(const RoomMember& member) override {
        if (member.userId != meeting().sellerId)
            member.startRender(&backgroundView());
    }

    PreviewControls _preview{this};
};

MIROVO_REGISTER(SingleSellerRoomVC);

} // namespace
} // namespace mirovo
