#pragma once

#include "tests/app/road/FarSide.h"

#include <filesystem>
#include <map>
#include <set>
#include <string>

namespace road {

/// The passwords, tokens, tickets and keys that the far side has shared with the phones so far.
class Secrets {
public:
    explicit Secrets(const FarSide& farSide);

    /// The files below `folder` that hold one in the clear, by their relative paths, each with the first such line.
    std::map<std::string, std::string> findIn(const std::filesystem::path& folder) const;

private:
    std::set<QByteArray> _texts;
};

} // namespace road
