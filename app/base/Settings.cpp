#include "app/base/Settings.h"

#include "app/base/AppFolders.h"

#include <QSettings>

namespace mirovo {

QString Settings::value(const QString& key) {
    if (const QByteArray name = environmentName(key); qEnvironmentVariableIsSet(name))
        return qEnvironmentVariable(name);
    // Qt reads a value with commas as a list.
    return QSettings(filePath(), QSettings::IniFormat).value(QString(key).replace('.', '/')).toStringList().join(',');
}

QStringList Settings::keysInFile() {
    return QSettings(filePath(), QSettings::IniFormat).allKeys().replaceInStrings("/", ".");
}

QString Settings::filePath() {
    return AppFolders::config() + "/settings.ini";
}

QByteArray Settings::environmentName(const QString& key) {
    return "MIROVO_" + key.toUpper().replace('.', '_').toLatin1();
}

} // namespace mirovo
