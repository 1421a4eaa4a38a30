#include "app/rooms/screens/guest/BaseBuyerRoomVC.h"

namespace mirovo {
namespace {

/// A hand that gets no answer for this long goes down again; the host is not told.
constexpr auto RequestLifetime = 300s;
/// The second tap of a double tap would undo the first. So would a tap that comes just after the host has given or
/// taken the floor: it was meant for what the button said before.
constexpr auto RestAfterChange = 1s;

/// A guest in a group, who raises a hand to be heard.
class BuyerRoomVC : public BaseBuyerRoomVC {
public:
    using Route = route::BuyerRoom;

    explicit BuyerRoomVC(const Route& route) : BaseBuyerRoomVC(route) {
        action("doMemberSpeakState:", &BuyerRoomVC::doMemberSpeakState);
    }

private:
    void handleRoomInfo() override {
        BaseBuyerRoomVC::handleRoomInfo();
        const Ref<RoomMember> myself = service().myself();
        if (!myself)
            return;
        myself->speakState.signal().subscribe(bag(), [this](SpeakState state) { displayMemberSpeakState(state); });
        myself->speakState.signal().distinct().skip(1).subscribe(bag(), [this] { rest(); });
    }

    void rest() {
        _rest = MainQueue::after(RestAfterChange, [] {});
    }

    void displayMemberSpeakState(SpeakState state) {
        constexpr std::pair<const char*, const char*> Faces[] = {
            {"icn_tv_hand_black", "举手发言"}, {"icn_tv_handing_black", "举手中"}, {"icn_tv_un_volume", "结束发言"}};
        const auto [image, caption] = Faces[int(state)];
        _handleBtn->setImage(imageNamed(image));
        _handleBtn->setEnabled(state != SpeakState::Requested);
        _handleLabel->setText(caption);
        _expiry = state == SpeakState::Requested
                      ? MainQueue::after(RequestLifetime, [this] { buyerService().lowerHand(); })
                      : Disposable();
    }

    // The state changes when the message comes back from the room socket.
    void doMemberSpeakState() {
        if (!_rest.isDisposed())
            return;
        rest();
        if (const Ref<RoomMember> myself = service().myself())
            (void)(myself->speakState() == SpeakState::Speaking ? buyerService().endSpeak()
                                                                : buyerService().requestSpeak());
    }

    Outlet<Button> _handleBtn{this, "handleBtn"};
    Outlet<Label> _handleLabel{this, "handleLabel"};
    Disposable _expiry;
    /// While it runs, the hand ignores taps.
    Disposable _rest;
};

MIROVO_REGISTER(BuyerRoomVC);

} // namespace
} // namespace mirovo
