#include "app/shell/platform/RoomService.h"

#include "app/base/Property.h"

#include <array>

namespace mirovo {

namespace {

std::array<std::shared_ptr<RoomService>, 2> current;
Property<int> leavingCount;

} // namespace

std::shared_ptr<RoomService> RoomService::currentService(Role role) {
    return current[int(role)];
}

void RoomService::setCurrentService(Role role, std::shared_ptr<RoomService> service) {
    current[int(role)] = std::move(service);
}

void RoomService::leave(Role role) {
    const auto service = currentService(role);
    if (!service || std::exchange(service->_isLeaving, true))
        return;
    leavingCount = leavingCount() + 1;
    service->exitRoom()
        .finally([role, service] {
            service->_isLeaving = false;
            // Another meeting may have begun meanwhile.
            if (currentService(role) == service)
                setCurrentService(role, nullptr);
            leavingCount = leavingCount() - 1;
        })
        .start();
}

Signal<Unit> RoomService::whenLeft() {
    return leavingCount.signal().filter([](int count) { return count == 0; }).first().toUnit();
}

} // namespace mirovo
