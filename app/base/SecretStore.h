#pragma once

#include <QString>

namespace mirovo {

/// The user's tokens, in a file that only the user can read (mode 0600).
class SecretStore {
public:
    /// Null when there is none. A secret that lies in the user defaults under this key is moved here first.
    static QString value(const QString& key);
    /// A null text removes the key.
    static void setValue(const QString& key, const QString& secret);
    static void remove(const QString& key) { setValue(key, {}); }

    static QString filePath();
};

} // namespace mirovo
