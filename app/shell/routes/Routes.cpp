#include "app/shell/routes/Routes.h"

#include "app/data/Room.h"

namespace mirovo {

ScreenPtr roomScreenFor(const route::Meeting& meeting, bool isHost) {
    const bool isOneToOne = meeting.currentRoom->type().toInt() == 1;
    if (isHost)
        return isOneToOne ? screenFor(route::SingleSellerRoom{meeting}) : screenFor(route::SellerRoom{meeting});
    return isOneToOne ? screenFor(route::SingleBuyerRoom{meeting}) : screenFor(route::BuyerRoom{meeting});
}

} // namespace mirovo
