#include "app/base/UserDefaults.h"

#include "app/base/AppFolders.h"

#include <QSettings>

namespace mirovo {

namespace {

QSettings open() {
    return QSettings(AppFolders::data() + "/defaults.ini", QSettings::IniFormat);
}

} // namespace

bool UserDefaults::contains(const QString& key) {
    return open().contains(key);
}

QVariant UserDefaults::value(const QString& key) {
    return open().value(key);
}

void UserDefaults::setValue(const QString& key, const QVariant& value) {
    QSettings file = open();
    if (!value.isValid() || (value.typeId() == QMetaType::QString && value.toString().isNull()))
        file.remove(key);
    else
        file.setValue(key, value);
    file.sync();
    if (file.status() != QSettings::NoError)
        qWarning("Could not write %s", qUtf8Printable(file.fileName()));
}

} // namespace mirovo
