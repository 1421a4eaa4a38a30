#include "app/rooms/screens/guest/BaseBuyerRoomVC.h"

#include "app/base/Combine.h"
#include "app/data/User.h"
#include "app/rooms/conference/DeviceManager.h"
#include "app/rooms/model/RoomErrors.h"
#include "app/shell/meeting/CurrentMeeting.h"
#include "app/shell/routes/Slots.h"

namespace mirovo {

BaseBuyerRoomVC::BaseBuyerRoomVC(route::Meeting meeting) : BaseRoomVC(std::move(meeting), RoomService::Role::Buyer) {
    action("doCameraOff:", [this] { service().isPreviewHidden = true; });
    action("doCameraOn:", [this] { service().isPreviewHidden = false; });
    action("doSwitchMode:", [this] { service().isPowerSaving = !service().isPowerSaving(); });
    action("doSwitchVolume:", &BaseBuyerRoomVC::doSwitchVolume);
    action("doQuit:", &BaseBuyerRoomVC::doQuit);
    action("doReport:", &BaseBuyerRoomVC::doReport);
}

std::shared_ptr<BaseRoomService> BaseBuyerRoomVC::makeService() const {
    const Ref<Room>& room = meeting().currentRoom;
    return std::make_shared<BuyerRoomService>(
        BuyerRoomService::Options{.sendOnStartService = room && room->type() == 1, .orderId = meeting().orderId});
}

void BaseBuyerRoomVC::handleRoomInfo() {
    BaseRoomVC::handleRoomInfo();
    _preview.show(service(), service().member(meeting().sellerId));
    displayMute();
    service().serviceDuration.signal().subscribe(bag(), [this](qint64 served) { displayCurrentTime(served, false); });
    merge(service().state.signal().toUnit(), service().isClockSilent.changes().toUnit(),
          service().ending.changes().toUnit(), service().onReceiveMessageSig.toUnit(), service().onSocketIsBackSig)
        .subscribe(bag(), [this] { displayTipOfState(); });
}

void BaseBuyerRoomVC::memberDidJoin(const RoomMember& member) {
    if (member.userId == meeting().sellerId)
        member.startRender(&backgroundView());
    displayTipOfState();
}

void BaseBuyerRoomVC::displayTipOfState() {
    const RoomState state = service().state();
    const Ref<RoomMember> host = service().member(meeting().sellerId);
    if (!service().room() || service().ending() != RoomAction::None)
        displayTip("");
    else if (state == RoomState::Idle)
        displayTip("等待Tavren开始交流");
    else if (state == RoomState::Paused)
        displayTip("交流已暂停，暂停期间不计时");
    else if (!host || (!host->confInfo && !host->isOnSocket()))
        displayTip(roomError::HostOnTheWay);
    else
        displayTip(service().isClockSilent() || !host->confInfo ? "Tavren网络不稳定，请耐心等ta回来～" : "");
}

// The switch shows what the device does, so it is still right when a minimised room is opened again.
void BaseBuyerRoomVC::displayMute() {
    const bool isMute = !DeviceManager::sharedInstance().isOpeningAudioOutput();
    _muteBtn->setImage(imageNamed(isMute ? "icn_tv_voice" : "icn_tv_mute"));
    _muteLabel->setText(isMute ? "开启声音" : "静音");
}

void BaseBuyerRoomVC::doSwitchVolume() {
    if (!service().room())
        return;
    DeviceManager& devices = DeviceManager::sharedInstance();
    devices.isOpeningAudioOutput() ? devices.closeAudioOutput() : devices.openAudioOutput();
    displayMute();
}

void BaseBuyerRoomVC::doQuit() {
    Alert::confirm(AlertTitle, "确定退出聊天室", "取消", "退出").subscribe(bag(), [] {
        CurrentMeeting::shared().leave();
    });
}

void BaseBuyerRoomVC::doReport() {
    if (!requireLogin(*this))
        return;
    const QStringList reasons{"政治谣言",     "常识性谣言", "诱导分享", "恶意营销",
                              "隐私信息收集", "其他侵权类", "违规声明"};
    ActionSheet::choose(reasons)
        .flatMap([this, reasons](int index) { return User::reportUserWithId(meeting().sellerId, reasons[index]); })
        .subscribe(
            bag(), [] { HUDUtil::showToastView(nullptr, "投诉成功"); },
            [] { HUDUtil::showToastView(nullptr, "操作不成功"); });
}

} // namespace mirovo
