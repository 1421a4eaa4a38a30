#include "app/data/ModelCenter.h"
#include "app/rooms/RoomLog.h"
#include "app/rooms/screens/host/BaseSellerRoomVC.h"
#include "app/ui/overlays/PopupMenu.h"

namespace mirovo {
namespace {

/// Empty for a guest who needs no mark.
QString stateIconOf(const RoomMember& guest) {
    if (guest.speakState() == SpeakState::Speaking)
        return "icn_tv_message";
    if (guest.mutedRequest)
        return "icn_tv_unhand_red";
    return guest.speakState() == SpeakState::Requested ? "icn_tv_hand" : "";
}

/// The host of a group: their own picture fills the screen, and each guest who is present has an avatar with a menu.
class SellerRoomVC : public BaseSellerRoomVC {
public:
    using Route = route::SellerRoom;

    explicit SellerRoomVC(const Route& route) : BaseSellerRoomVC(route) {
        action("doAvatar:", &SellerRoomVC::doAvatar);
        action("hideVideoAction:", [this] { sellerService().closeVideo(); });
    }

private:
    // Nobody stays on camera behind a minimised room.
    void doBackAction() override {
        sellerService().closeVideo();
        BaseSellerRoomVC::doBackAction();
    }

    void handleRoomInfo() override {
        BaseSellerRoomVC::handleRoomInfo();
        if (const Ref<RoomMember> myself = service().myself()) {
            backgroundView().setAvatarWithUrl(myself->iconUrl);
            myself->startRender(&backgroundView());
        }
        setupRoomMembersInfo();
        sellerService().watchedGuest.signal().subscribe(bag(), [this](const Ref<RoomMember>& guest) { watch(guest); });
        service().onMemberWillLeaveSig.subscribe(bag(), [this](const Ref<RoomMember>& guest) {
            // Their video closes by itself, and its button lies over the clock's.
            if (guest == sellerService().watchedGuest())
                restClockButton();
        });

        ModelCenter::sharedCenter().agreeSignal.subscribe(
            bag(), [this](const QString& userId) { (void)sellerService().agreeSpeakFor(service().member(userId)); });
        ModelCenter::sharedCenter().unAgreeSignal.subscribe(
            bag(), [this](const QString& userId) { (void)sellerService().rejectSpeakFor(service().member(userId)); });
    }

    void memberDidJoin(const RoomMember&) override { setupRoomMembersInfo(); }
    void memberDidLeave(const RoomMember&) override { setupRoomMembersInfo(); }

    void setupRoomMembersInfo() {
        const Refs<RoomMember> before = std::exchange(_shownGuests, service().members());
        std::erase_if(_shownGuests, [this](const Ref<RoomMember>& member) {
            return !member->confInfo || member->userId == meeting().sellerId;
        });
        const auto userAt = [](const Refs<RoomMember>& guests, int slot) {
            return slot < std::ssize(guests) ? guests[slot]->userId : QString();
        };
        _speakStates.clear();
        for (int slot = 0; slot < _avatarViews.size(); ++slot) {
            const bool isTaken = slot < std::ssize(_shownGuests);
            if (const QString last = userAt(before, slot); !last.isEmpty() && last != userAt(_shownGuests, slot))
                onGuestGone(slot);
            _avatarViews[slot]->setVisible(isTaken);
            if (isTaken)
                _shownGuests[slot]->speakState.signal().subscribe(
                    _speakStates, [this, slot] { displayGuest(slot, *_shownGuests[slot]); });
        }
    }

    /// They have left, or moved to another place. A finger may be on its way to them, or to their menu, under which
    /// somebody else would stand now.
    void onGuestGone(int slot) {
        dropStaleTaps(*_avatarBtns[slot]);
        ignoreNextTaps(*_avatarBtns[slot], ReactionTime);
        if (slot == _menuSlot && !_menu.isDisposed()) {
            ignoreNextTaps(view(), ReactionTime);
            _menu.dispose();
        }
    }

    void displayGuest(int slot, const RoomMember& guest) {
        const QString icon = stateIconOf(guest);
        _avatarBtns[slot]->setImageWithUrl(guest.iconUrl, "item_avatar_default");
        _avatarBtns[slot]->setTag(slot);
        _nameLabels[slot]->setText(guest.username);
        _iconImages[slot]->setImageNamed(icon);
        _iconImages[slot]->setVisible(!icon.isEmpty());
    }

    void doAvatar(Button& avatar) {
        const Ref<RoomMember> guest = _shownGuests.at(avatar.tag());
        logRoom("Tag - Index: %1", guest->userId);
        const bool isSpeaking = guest->speakState() == SpeakState::Speaking;
        using Item = PopupMenu::Item;
        const QList<Item> items{
            {"查看视频", "icn_tv_to_play"},
            guest->mutedRequest ? Item{"恢复举手", "icn_tv_hand_white"} : Item{"屏蔽举手", "icn_tv_unhand_white"},
            isSpeaking ? Item{"结束发言", "icn_tv_unmessage_white"} : Item{"允许发言", "icn_tv_message_white"}};
        const QRect place(avatar.mapTo(&view(), QPoint(-15, 25)), avatar.size());
        _menuSlot = avatar.tag();
        _menu = PopupMenu::ask(view(), place, items).listen([this, guest, isSpeaking](int item) {
            if (item == 0)
                whileLoading(sellerService().enableVideoFor(guest)).subscribe(bag());
            else if (item == 1)
                doHandAction(*guest);
            else
                doWordAction(guest, !isSpeaking);
        });
    }

    /// Or nobody, for null.
    void watch(const Ref<RoomMember>& guest) {
        _frontgroundView->setVisible(!!guest);
        for (const Ref<RoomMember>& shown : _shownGuests)
            shown->stopRender();
        if (!guest)
            return;
        _frontNameLabel->setText(guest->username);
        _frontRenderView->setAvatarWithUrl(guest->iconUrl);
        guest->startRender(_frontRenderView);
    }

    void doHandAction(RoomMember& guest) {
        guest.mutedRequest = !guest.mutedRequest;
        setupRoomMembersInfo();
    }

    void doWordAction(const Ref<RoomMember>& guest, bool maySpeak) {
        (void)(maySpeak ? sellerService().agreeSpeakFor(guest) : sellerService().rejectSpeakFor(guest));
    }

    Refs<RoomMember> _shownGuests;
    /// The open menu is that of the guest in this place.
    int _menuSlot = 0;
    Disposable _menu;
    DisposeBag _speakStates;
    Outlets<View> _avatarViews{this, "avatarViews"};
    Outlets<Button> _avatarBtns{this, "avatarBtns"};
    Outlets<Label> _nameLabels{this, "nameLabels"};
    Outlets<ImageView> _iconImages{this, "iconImages"};
    Outlet<View> _frontgroundView{this, "frontgroundView"};
    Outlet<VideoView> _frontRenderView{this, "frontRenderView"};
    Outlet<Label> _frontNameLabel{this, "frontNameLabel"};
};

MIROVO_REGISTER(SellerRoomVC);

} // namespace
} // namespace mirovo
