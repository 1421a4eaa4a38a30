#pragma once

#include <QString>

namespace mirovo {

/// Where the app keeps its files: "mirovo" in the user's standard folders, or all below $MIROVO_HOME when that is set,
/// which gives a second account on one machine, or a test, a place of its own. Each folder is made when asked for.
class AppFolders {
public:
    static QString config();
    static QString data();
    static QString cache();
};

} // namespace mirovo
