#include "app/rooms/screens/guest/BaseBuyerRoomVC.h"

namespace mirovo {
namespace {

/// The guest of a one-to-one meeting, who is seen and heard whenever the clock runs and has no floor to ask for.
class SingleBuyerRoomVC : public BaseBuyerRoomVC {
public:
    using Route = route::SingleBuyerRoom;

    explicit SingleBuyerRoomVC(const Route& route) : BaseBuyerRoomVC(route) {}
};

MIROVO_REGISTER(SingleBuyerRoomVC);

} // namespace
} // namespace mirovo
