#include "app/data/ConferenceService.h"

namespace mirovo {

namespace {

ConferenceService::Stack* installed = nullptr;

} // namespace

Disposable ConferenceService::install(Stack& stack) {
    installed = &stack;
    return Disposable([&stack] {
        if (installed == &stack)
            installed = nullptr;
    });
}

void ConferenceService::loginWithUsername(const QString& username, const QString& password) {
    if (installed)
        installed->login(username, password);
}

void ConferenceService::logout() {
    if (installed)
        installed->logout();
}

} // namespace mirovo
