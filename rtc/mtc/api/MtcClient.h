#pragma once

#include <optional>
#include <string>

// The life of a client, which Mtc_Login goes through: it is opened for a user (profile, dispatcher), started (access
// client, framework), and after the login stopped and closed. For the main thread.

/// Closes another user's client first. Refuses a name that can't be a folder's: one with "/", "." and "..".
int Mtc_CliOpen(const std::string& userName);
/// Stops the client too, and saves the profile.
void Mtc_CliClose();
int Mtc_CliStart();
void Mtc_CliStop();

/// Writes the open client's "provision-v1.xml".
int Mtc_ProfSaveProv();
/// None while no client is open.
std::optional<std::string> Mtc_ProfGetCurUser();
std::string Mtc_ProfGetDir();
/// Emptied whenever a client opens; an empty text before the first one.
std::string Mtc_ProfGetTempDir();

namespace rtc::mtc {

/// The access entry's object id for a list of "protocol:host:port[:option]" with ";" between them. The list ends at the
/// first entry that is none; without any there is no id.
std::optional<std::string> accessEntryOf(std::string_view servers);

} // namespace rtc::mtc
