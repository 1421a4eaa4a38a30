#pragma once

#include "rtc/media/api/ViEFile.h"

// A recording that is under way has an empty companion file. One that is found later tells of a recording that was
// never closed: it has no index, and its header doesn't tell its length.
namespace qivmme {

void markUnfinished(const std::string& path, VideoFileFormat format);
void markFinished(const std::string& path, VideoFileFormat format);

/// Completes such a recording. On failure it stays as it is, with its companion.
bool recoverFilm(const std::string& path, VideoFileFormat format);

} // namespace qivmme
