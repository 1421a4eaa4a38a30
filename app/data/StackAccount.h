#pragma once

#include "app/base/Disposable.h"

#include <QString>

namespace mirovo {

/// How the account logs the real-time stack in and out without knowing it. Neither call waits or reports back, and
/// while no stack is installed they do nothing.
class StackAccount {
public:
    class Stack {
    public:
        virtual ~Stack() = default;
        virtual void login(const QString& username, const QString& password) = 0;
        /// Must wait for a room that is just being left: the stack's end drops a conference without the notice that
        /// leaving waits for.
        virtual void logout() = 0;
    };

    /// `stack` gets the calls until the result is disposed.
    static Disposable install(Stack& stack);

    static void login(const QString& username, const QString& password);
    static void logout();
};

} // namespace mirovo
