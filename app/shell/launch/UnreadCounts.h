#pragma once

#include "app/base/Disposable.h"

namespace mirovo {

/// Asks the service what is unread, and tells the app. A request that fails changes nothing.
class UnreadCounts {
public:
    void refreshMessages();
    /// Also shows the home tab's red dots when there are unread bookings.
    void refreshAll();
    /// For a user who has left; answers that are still on their way are dropped.
    void clear();

    /// On the third tab and on the app's icon.
    static void showBadges(int count);

private:
    DisposeBag _requests;
};

} // namespace mirovo
