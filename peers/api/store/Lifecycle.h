#pragma once

#include "peers/api/store/Store.h"

/// The steps in the life of orders, meetings and booking requests, each with the notices and money records that
/// it leaves. Whether a step is allowed is for the caller to check; it happens at `store.now`.
namespace peers {

inline constexpr Seconds TimeToPay = 15 * Minute;

void notify(Store& store, Notice notice);
void recordMoney(Store& store, MoneyRecord record);

Slot& addSlot(Store& store, Slot slot);
Order& placeOrder(Store& store, const Slot& slot, Id buyerId);
void pay(Store& store, Order& order);
/// The payer has confirmed. False, and no money is taken, when the thing is paid for already or no longer to be had.
bool settle(Store& store, const QString& prepayId);
void cancel(Store& store, Order& order);
void callGuests(Store& store, const Slot& slot);
/// Pays the host and lets the guests evaluate.
void endMeeting(Store& store, Slot& slot);
Comment& evaluate(Store& store, Order& order, int stars, const QString& content);

Booking& requestBooking(Store& store, const Booking& booking);
void answerBooking(Store& store, Booking& booking, bool accept);

/// Does what time alone brings about: lapses, refunds, reminders, approvals, and the end of meetings that were
/// forgotten or paused for too long.
void catchUp(Store& store);

} // namespace peers
