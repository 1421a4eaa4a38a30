#include "app/base/AppFolders.h"

#include <QDir>
#include <QStandardPaths>

namespace mirovo {

namespace {

QString folder(QStandardPaths::StandardLocation standard, const QString& nameInHome) {
    const QString home = qEnvironmentVariable("MIROVO_HOME");
    const QString path = home.isEmpty() ? QStandardPaths::writableLocation(standard) + "/mirovo"
                                        : QDir(home).absoluteFilePath(nameInHome);
    QDir().mkpath(path);
    return path;
}

} // namespace

QString AppFolders::config() {
    return folder(QStandardPaths::GenericConfigLocation, "config");
}

QString AppFolders::data() {
    return folder(QStandardPaths::GenericDataLocation, "data");
}

QString AppFolders::cache() {
    return folder(QStandardPaths::GenericCacheLocation, "cache");
}

} // namespace mirovo
