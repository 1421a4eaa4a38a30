#include "app/rooms/screens/guest/BaseBuyerRoomVC.h"

namespace mirovo {
namespace {

/// A hand that gets no answer for this long goes down again; the host is not told.
constexpr auto RequestLifetime = 300s;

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
        myself->speakState.signal().distinct().skip(1).subscribe(bag(), [this] { onNewSpeakState(); });
    }

    /// By the host or by one's own tap. The next tap may still be meant for what the button said before, and would undo
    /// the change. But whoever has got the floor unasked must soon be able to close their microphone.
    void onNewSpeakState() {
        _echo.dispose();
        dropStaleTaps(*_handleBtn);
        ignoreNextTaps(*_handleBtn, ReactionTime);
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

    // What the tap asks for is done at once, but the button changes only when the message comes back from the room
    // socket. However long that takes, another tap could only say the same again, and show the host a second hand.
    void doMemberSpeakState() {
        const Ref<RoomMember> myself = service().myself();
        if (!myself || !_echo.isDisposed())
            return;
        const bool isSpeaking = myself->speakState() == SpeakState::Speaking;
        _echo = (isSpeaking ? buyerService().endSpeak() : buyerService().requestSpeak()).listen();
    }

    Outlet<Button> _handleBtn{this, "handleBtn"};
    Outlet<Label> _handleLabel{this, "handleLabel"};
    Disposable _expiry;
    /// The wait for what the last tap has said.
    Disposable _echo;
};

MIROVO_REGISTER(BuyerRoomVC);

} // namespace
} // namespace mirovo
