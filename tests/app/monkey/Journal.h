#pragma once

#include <QString>

/// The last things that happened in the process's run. They are printed when a sanitizer reports or the process aborts.
/// With MIROVO_MONKEY_TRACE set, every line is printed as it is noted.
namespace mirovo::monkey::journal {

void begin(unsigned seed);
void note(const QString& line);
/// Prints the seed and the last lines.
void print();

} // namespace mirovo::monkey::journal
