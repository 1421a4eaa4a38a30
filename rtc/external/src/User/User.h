#pragma once

#include "Common/Containers.h"
#include "Common/Interface.h"

// The user service: accounts, the identities that lead to them, their passwords and properties.
namespace rtc::User {

using Common::String, Common::StrStrMap, Common::StrVec;

/// One identity of a user.
struct Relation {
    String type; ///< "username", "phone", "email" and so on
    String id;

    auto fields() { return std::tie(type, id); }
};

struct AuthMode {
    String mode; ///< "rsaAuth"
    StrStrMap params;

    auto fields() { return std::tie(mode, params); }
};

/// What the fields mean is the service's affair.
struct RelationEntry {
    String text1;
    String text2;
    bool flag = false;

    auto fields() { return std::tie(text1, text2, flag); }
};

using RelationVec = std::vector<Relation>;
using RelationEntryVec = std::vector<RelationEntry>;

// Reached without a login, at the object that the client's property "UserEntry" names. Every call carries the
// parameter "domainname".
#define USER_ENTRY_OPERATIONS(OP)                                                                                      \
    /* With a `registration` of 0 or 4 the identity is free. */                                                        \
    OP(getRegisterInfo, (Relation identity), (int registration))                                                       \
    /* `answer` has the challenge, under "authCode". */                                                                \
    OP(requestAuth, (Relation identity, String deviceId, AuthMode mode), (StrStrMap answer))                           \
    /* An anonymous account has no identities and is not `named`: the service names it. */                             \
    OP(createUser, (RelationVec identities, String password, bool named, StrStrMap props),                             \
       (String privateId, String userName))                                                                            \
    OP(createUserWithAuthCode,                                                                                         \
       (String deviceId, String authCode, Relation authorized, RelationVec identities, String password, bool named,    \
        StrStrMap props),                                                                                              \
       (String privateId, String userName))                                                                            \
    OP(getPwdWithAuthCode, (Relation identity, String deviceId, String authCode), (String password))                   \
    /* `found` stays empty when none of the identities is known. */                                                    \
    OP(findContacts, (StrVec filter, String type, StrVec ids), (StrStrMap found))
COMMON_INTERFACE(UserEntry, User, USER_ENTRY_OPERATIONS);

// The account that is logged in, "#User".
#define USER_OPERATIONS(OP)                                                                                            \
    OP(authRelation, (String deviceId, String authCode, Relation identity), ())                                        \
    OP(removeRelation, (Relation identity), ())                                                                        \
    OP(getRelations, (), (RelationEntryVec relations))                                                                 \
    OP(resetUserName, (String userName), ())                                                                           \
    OP(resetPwd, (String oldPassword, String newPassword), ())                                                         \
    OP(resetPwdWithAuthCode, (Relation identity, String deviceId, String authCode, String password), ())               \
    OP(addAuthRelationAndSetPwd, (String deviceId, String authCode, Relation identity, String password), ())           \
    OP(setUserProps, (StrStrMap props), ())                                                                            \
    OP(getUserProps, (StrVec names), (StrStrMap props))                                                                \
    OP(getUserPropsPrefix, (String prefix), (StrStrMap props))
COMMON_INTERFACE(User, User, USER_OPERATIONS);

} // namespace rtc::User
