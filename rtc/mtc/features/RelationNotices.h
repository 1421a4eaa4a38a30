#pragma once

// When one of the user's identities has gone to another account, it is forgotten here too, and the app is told with
// MtcUeRelationshipReleasedNotification.

int Mtc_UeRelationPreemptInit();
void Mtc_UeRelationPreemptDestroy();
