#pragma once

#include "peers/api/store/Store.h"

namespace peers::sample {

/// Fills an empty store; all times lie around `store.now`.
void fill(Store& store);

/// Its steps, in their order.
void addSite(Store& store);
void addPeople(Store& store);
void addTopics(Store& store);
void addTrade(Store& store);

/// Not part of `fill`: a one-to-one and a group meeting of the host's, which begin now and which the guest has paid
/// for.
void addMeetingsDueNow(Store& store);
/// Nor is this: half an hour of the host's that begins now, with all five places paid for. Gives the telephone numbers
/// of those guests, whose password is the sample guest's.
QStringList addFullMeeting(Store& store);

} // namespace peers::sample
