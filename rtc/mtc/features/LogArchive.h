#pragma once

/// Answers the service's request for the logs: commits an archive of the log folder.
int Mtc_AcvCommitLogs();
/// Breaks off the commits that are under way, without a notification.
void Mtc_AcvDestroy();
