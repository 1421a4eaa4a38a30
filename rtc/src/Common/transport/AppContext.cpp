#include "rtc/src/Common/transport/AppContext.h"

#include "Common/Application.h"
#include "Common/Exception.h"

#include <algorithm>

namespace Common {
namespace {

bool isDigit(unsigned char c) {
    return c >= '0' && c <= '9';
}

bool isNameCharacter(unsigned char c) {
    return isDigit(c) || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '-' || c == '.' || c == '_';
}

/// What stands before a key of this application, the most particular first.
StrVec keyPrefixes(const String& name, const String& fullName, int groupCount) {
    StrVec prefixes;
    if (groupCount != 0)
        prefixes.push_back(fullName + ".");
    prefixes.push_back(name + ".");
    for (int dot = name.rfind('.', -1); dot > 0; dot = name.rfind('.', dot - 1))
        prefixes.push_back(name.substr(0, dot + 1));
    prefixes.push_back("global.");
    return prefixes;
}

} // namespace

String getReplicaName(const String& name, int groupCount, int groupIndex) {
    if (groupCount == 0)
        return groupIndex == 0 ? name : String();
    if (groupIndex < 0)
        return {};
    if (groupCount < 0)
        return groupIndex <= 65535 ? name + "." + String(groupIndex) : String();
    if (groupIndex >= groupCount || groupCount > 1023)
        return {};
    unsigned char last = 0;
    const bool endsInDigit = name.getChar(name.size() - 1, last) && isDigit(last);
    return name + (endsInDigit ? "." : "") + String(groupCount) + "-" + String(groupIndex);
}

AppContext::AppContext(const String& name, const StrStrMap& initialConfig, int groupCount, int groupIndex)
    : name(name), fullName(getReplicaName(name, groupCount, groupIndex)), groupCount(groupCount),
      groupIndex(groupIndex), config(keyPrefixes(name, fullName, groupCount), initialConfig) {
    if (groupCount != 0 && fullName.empty())
        throw Exception("invalid group params");
    const char* characters = name.c_str();
    if (!std::all_of(characters, characters + name.size(), isNameCharacter))
        throw Exception("invalid perfix name");
}

} // namespace Common
