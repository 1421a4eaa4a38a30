#pragma once

#include "app/shell/pickers/XKDatePicker.h"

namespace mirovo {

// The picker sheets as questions: each shows over `view` at once, and sends what the user confirms.

/// An invalid date leaves the start at the present moment, or sets no limit.
Signal<QDateTime> pickDate(QWidget& view, DatePicker::Mode mode, const QDateTime& current,
                           const QDateTime& earliest = {}, const QDateTime& latest = {});
/// Sends the place of the chosen title.
Signal<int> pickRow(QWidget& view, const QStringList& titles, int current = 0);

} // namespace mirovo
