#pragma once

// The statistics of one-to-one calls, from the client's start to its stop. Each call's minutes are added to the
// provisioning file, and one of ten seconds or more leaves a report in the profiles' folder "upload". The reports go to
// the statistics server after each login and every hour, but not during a call.

int Mtc_StsInit();
void Mtc_StsDestroy();
