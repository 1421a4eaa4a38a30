#pragma once

#include "Common/Stream.h"
#include "Common/String.h"

#include <map>
#include <set>
#include <vector>

namespace Common {

using StrVec = std::vector<String>;
using StrSet = std::set<String>;
using StrBoolMap = std::map<String, bool>;
using StrIntMap = std::map<String, int>;
using StrLongMap = std::map<String, long long>;
using StrStrMap = std::map<String, String>;
using StrStreamMap = std::map<String, Stream>;
using LongStreamMap = std::map<long long, Stream>;

} // namespace Common
