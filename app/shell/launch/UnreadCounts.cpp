#include "app/shell/launch/UnreadCounts.h"

#include "app/data/ModelCenter.h"
#include "app/data/Service.h"
#include "app/shell/launch/MainVC.h"
#include "app/shell/platform/Device.h"

namespace mirovo {

void UnreadCounts::refreshMessages() {
    Service::unreadMessages().subscribe(_requests, [](Number messages, Number) {
        ModelCenter::sharedCenter().unreadMessagesSignal.send(messages.toInt());
    });
}

void UnreadCounts::refreshAll() {
    Service::unreadMessages().subscribe(_requests, [](Number messages, Number bookings) {
        if (bookings.toInt() > 0)
            ModelCenter::sharedCenter().readRedDotSignal.send(false);
        ModelCenter::sharedCenter().unreadMessagesSignal.send(messages.toInt());
    });
}

void UnreadCounts::clear() {
    _requests.clear();
    ModelCenter::sharedCenter().readRedDotSignal.send(true);
    ModelCenter::sharedCenter().unreadMessagesSignal.send(0);
}

void UnreadCounts::showBadges(int count) {
    if (MainVC* tabs = MainVC::installed())
        tabs->tabBar().setBadgeValue(MainVC::MineTab, count > 0 ? QString::number(count) : QString());
    Device::shared().iconBadgeNumber = std::max(count, 0);
}

} // namespace mirovo
