#include "app/base/SecretStore.h"

#include "app/base/AppFolders.h"
#include "app/base/UserDefaults.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>
#include <QSaveFile>

namespace mirovo {

namespace {

QJsonObject load() {
    QFile file(SecretStore::filePath());
    return file.open(QIODevice::ReadOnly) ? QJsonDocument::fromJson(file.readAll()).object() : QJsonObject();
}

bool save(const QJsonObject& secrets) {
    QSaveFile file(SecretStore::filePath());
    return file.open(QIODevice::WriteOnly) && file.setPermissions(QFile::ReadOwner | QFile::WriteOwner) &&
           file.write(QJsonDocument(secrets).toJson()) >= 0 && file.commit();
}

} // namespace

QString SecretStore::value(const QString& key) {
    const QJsonValue stored = load().value(key);
    if (!UserDefaults::contains(key))
        return stored.toString();
    const QString secret = stored.toString(UserDefaults::value(key).toString());
    setValue(key, secret);
    return secret;
}

void SecretStore::setValue(const QString& key, const QString& secret) {
    QJsonObject secrets = load();
    if (secret.isNull())
        secrets.remove(key);
    else
        secrets.insert(key, secret);
    if (save(secrets))
        UserDefaults::remove(key);
    else
        qWarning("Could not write %s", qUtf8Printable(filePath()));
}

QString SecretStore::filePath() {
    return AppFolders::data() + "/secrets.json";
}

} // namespace mirovo
