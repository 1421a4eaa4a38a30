#pragma once

#include <QVariant>

namespace mirovo {

/// Small things that the app remembers from one start to the next. Every change is on disk when the call returns.
/// Nothing secret goes here: see `SecretStore`.
class UserDefaults {
public:
    static bool contains(const QString& key);
    /// Invalid when there is none.
    static QVariant value(const QString& key);
    /// An invalid value or a null text removes the key.
    static void setValue(const QString& key, const QVariant& value);
    static void remove(const QString& key) { setValue(key, {}); }
};

} // namespace mirovo
