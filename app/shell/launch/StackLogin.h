#pragma once

#include "app/data/StackAccount.h"

#include <optional>

namespace mirovo {

/// Keeps the real-time stack logged in as the app's user. The stack has one login at a time, and may still have the
/// last user's: that one ends first, with any room that runs under it.
class StackLogin : private StackAccount::Stack {
private:
    struct Account {
        QString username;
        QString password;
    };

    void login(const QString& username, const QString& password) override;
    void logout() override;
    void begin(const Account& account);
    void end();

    std::optional<QString> _openUsername;
    std::optional<Account> _next;
    bool _isEnding = false;
    DisposeBag _bag;
    Disposable _installed = StackAccount::install(*this);
};

} // namespace mirovo
