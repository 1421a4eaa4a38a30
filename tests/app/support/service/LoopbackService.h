#pragma once

#include "app/data/StackAccount.h"
#include "app/data/User.h"
#include "peers/api/ApiServer.h"

namespace support {

/// A fresh service on loopback that the app talks to for as long as this lives, with nobody logged in before or after.
/// It also stands in for the real-time stack, and notes what that is told.
class LoopbackService : public peers::ApiServer, private mirovo::StackAccount::Stack {
public:
    explicit LoopbackService(peers::Manner manner = peers::chosenManner());
    ~LoopbackService() override;

    /// Makes the account `ModelCenter`'s user, with its profile, without announcing or storing a login.
    mirovo::Ref<mirovo::User> actAs(const peers::sample::Account& account);
    /// Signs in as the sign-in screen does it, which fetches a profile that the answer lacks.
    mirovo::Ref<mirovo::User> signIn(const peers::sample::Account& account);

    /// It tells a login's profile, and what it has saved, only when it is asked. So the app asks it more often.
    const bool isForeign;
    /// "login <username> <password>" and "logout", in order.
    QStringList stackCalls;

private:
    void login(const QString& username, const QString& password) override;
    void logout() override;

    mirovo::Disposable _installed = mirovo::StackAccount::install(*this);
};

} // namespace support
