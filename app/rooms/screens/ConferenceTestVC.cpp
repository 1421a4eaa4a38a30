#include "app/rooms/RoomLog.h"
#include "app/rooms/conference/ConferenceApi.h"
#include "app/rooms/services/BuyerRoomService.h"
#include "app/rooms/services/SellerRoomService.h"
#include "app/ui/Screen.h"
#include "rtc/media/api/Trace.h"

namespace mirovo {
namespace {

constexpr auto TestOrderId = "1005";

/// For developers: drives a room service by hand, and shows nothing but in the log "mirovo.rooms". Nothing leads here.
class ConferenceTestVC : public ViewController {
public:
    ConferenceTestVC() {
        action("doEntryByBuyer:", [this] { enter(_buyerService = std::make_shared<BuyerRoomService>()); });
        action("doEntryBySeller:", [this] { enter(_sellerService = std::make_shared<SellerRoomService>()); });
        action("doExit:", [this] {
            drive(_buyerService, &BuyerRoomService::exitRoom);
            drive(_sellerService, &SellerRoomService::exitRoom);
        });
        action("doRequestSpeak:", [this] { drive(_buyerService, &BuyerRoomService::requestSpeak); });
        action("doEndSpeak:", [this] { drive(_buyerService, &BuyerRoomService::endSpeak); });
        action("doAgreeSpeak:", [this] { drive(_sellerService, &SellerRoomService::agreeSpeakFor, firstGuest()); });
        action("doRejectSpeak:", [this] { drive(_sellerService, &SellerRoomService::rejectSpeakFor, firstGuest()); });
        action("doStartService:", [this] { drive(_sellerService, &SellerRoomService::start); });
        action("doStopService:", [this] { drive(_sellerService, &SellerRoomService::stop); });
        action("doPauseService:", [this] { drive(_sellerService, &SellerRoomService::pause); });
        action("doResumeService:", [this] { drive(_sellerService, &SellerRoomService::resume); });
    }

private:
    void viewDidLoad() override {
        qivmme::Trace::setFilter(qivmme::TracePerformance); // every level, of the device layer too
        ConferenceApi::shared().cliSetLogLevel(0);
    }

    void enter(const std::shared_ptr<BaseRoomService>& service) {
        doSignal(
            Room::roomInfo(TestOrderId).flatMap([service](const Ref<Room>& room) { return service->enterRoom(room); }));
        service->onMemberDidJoinSig.subscribe(
            bag(), [](const Ref<RoomMember>& member) { logRoom("%1 加入了房间", member->username); });
        service->onMemberWillLeaveSig.subscribe(
            bag(), [](const Ref<RoomMember>& member) { logRoom("%1 离开了房间", member->username); });
        service->onReceiveMessageSig.subscribe(
            bag(), [](const Ref<RoomMessage>& message) { logRoom("收到消息 %1", message->description()); });
    }

    Ref<RoomMember> firstGuest() const {
        if (!_sellerService)
            return nullptr;
        const Refs<RoomMember>& members = _sellerService->members();
        return members.empty() || members.front() == _sellerService->myself() ? nullptr : members.front();
    }

    template <class Service, class Operation, class... Arguments>
    void drive(const std::shared_ptr<Service>& service, Operation operation, const Arguments&... arguments) {
        if (service)
            doSignal(std::invoke(operation, *service, arguments...));
    }

    template <class T>
    void doSignal(const Signal<T>& signal) {
        const auto logValue = [](const T& value) {
            if constexpr (std::is_same_v<T, Unit>)
                logRoom("Value = done");
            else
                logRoom("Value = %1", value->description());
        };
        signal.onSuccessOrEmpty([] { logRoom("Completed"); }).subscribe(bag(), logValue, [](const Error& error) {
            logRoom("Error %1", error.domain);
        });
    }

    std::shared_ptr<BuyerRoomService> _buyerService;
    std::shared_ptr<SellerRoomService> _sellerService;
};

MIROVO_REGISTER(ConferenceTestVC);

} // namespace
} // namespace mirovo
