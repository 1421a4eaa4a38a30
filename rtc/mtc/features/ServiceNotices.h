#pragma once

// Two kinds of message from the service that become notifications, from a login to its end.

/// "Diagnosis": the service asks for the logs.
int Mtc_DiagInit();
void Mtc_DiagDestroy();

/// "DocumentSharing": the service has converted a document. This also makes the documents' folder.
int Mtc_DsrInit();
void Mtc_DsrDestroy();
