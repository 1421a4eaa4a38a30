#pragma once

#include <string>

/// For tests and diagnosis from outside: runs the lines of "<name>.cmd" in the log folder as calls of the API for that
/// room, writes a line for each to "<name>.end", and deletes the first. It does nothing without such a file of at least
/// ten bytes. A line is a function's name and its arguments, less the room id, between blanks; "#" begins a comment.
void Vyx_CmdFileRun(const std::string& roomId, const std::string& name);
