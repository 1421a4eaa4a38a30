#pragma once

#include "rtc/sessions/names/UserUri.h"

// What identifies the user whose client is open: up to 36 named texts in that user's profile. For the main thread.
// Without an open client the setters fail and the getters give none. Changes reach the file with Mtc_ProfSaveProv.

inline constexpr char MTC_DB_ID_TYPE[] = "Arc.IdType";
inline constexpr char MTC_DB_PRIVATE_ID[] = "Arc.PriavteId";
inline constexpr char MTC_DB_REALM[] = "Arc.Realm";
/// In RSA mode the one that was given for an authorisation code. It is saved obscured.
inline constexpr char MTC_DB_PASSWORD[] = "Arc.Password";
inline constexpr char MTC_DB_SERVER[] = "Arc.Server";
inline constexpr char MTC_DB_RSA_MODE[] = "Arc.RsaMode";
/// The period of an authorisation, in seconds since 1970.
inline constexpr char MTC_DB_AUTH_BEGIN[] = "Auth.Begin";
inline constexpr char MTC_DB_AUTH_END[] = "Auth.End";
/// The position of the next stored message to read.
inline constexpr char MTC_DB_NEXT_MESSAGE[] = "Arc.NextMsg";
inline constexpr char MTC_DB_DEVICE_CHANGED[] = "Mtc.DevChged";

/// Attaches the component "MTC" to the profile database.
int Mtc_DbInit();

std::optional<std::string> Mtc_DbGetValue(std::string_view key);
/// None removes the key. Fails for a new key when all places are taken.
int Mtc_DbSetValue(std::string_view key, const std::optional<std::string>& value);

/// Which of the user's identities signs in. A uid can't.
int Mtc_UeSetIdType(int type);
MTC_USER_ID_TYPE Mtc_UeGetIdType();
/// The identity of that type; the user name for a type that has none of its own.
std::optional<std::string> Mtc_UeDbGetId(MTC_USER_ID_TYPE type = Mtc_UeGetIdType());
int Mtc_UeDbSetId(MTC_USER_ID_TYPE type, const std::optional<std::string>& id);

/// In RSA mode the cloud authorises by code, and the user's password is neither taken nor given.
bool Mtc_UeDbIsRsaMode();
/// It reaches the file only with MtcHost::savesPassword.
int Mtc_UeDbSetPassword(const std::string& password);
std::string Mtc_UeDbGetPassword();
