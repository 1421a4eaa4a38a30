#include "app/data/StackAccount.h"

namespace mirovo {

namespace {

StackAccount::Stack* installed = nullptr;

} // namespace

Disposable StackAccount::install(Stack& stack) {
    installed = &stack;
    return Disposable([&stack] {
        if (installed == &stack)
            installed = nullptr;
    });
}

void StackAccount::login(const QString& username, const QString& password) {
    if (installed)
        installed->login(username, password);
}

void StackAccount::logout() {
    if (installed)
        installed->logout();
}

} // namespace mirovo
