#pragma once

#include "app/data/Order.h"
#include "app/ui/screens/ViewController.h"

namespace mirovo {

// The two steps that every list of meetings and orders leads to.

/// Places an order through `placing`, and opens its payment. Asks for the login first where there is none.
void orderAndPay(ViewController& screen, const Signal<Ref<Order>>& placing);

/// Presents the room of a paid order, as host or as guest, or brings it back when it is the minimised one. Tells the
/// user when the meeting is used up, or another is still under way.
///
/// Whoever opens the room calls its guests, and the service does that only once. So a host gives the `start` for which
/// the meeting was booked, and is asked first when that is more than an hour away: the rows of their meetings look
/// alike, and one that was never held stays among them.
void enterRoom(ViewController& screen, const QString& orderId, const QString& scheduleId, const QDateTime& start = {});

} // namespace mirovo
