#pragma once

#include <QUrl>

namespace mirovo {

/// Scrolls through 1,000 rows, each with a picture of its own that must come from the service, and reports what the
/// main thread spends on a frame.
void measureScroll(const QUrl& service);
/// The same for the home tab's recommended topics, from the service that the settings name.
void measureHomeScroll();

} // namespace mirovo
