#pragma once

#include "rtc/mme/IniRows.h"

// The contents of a new "mme.ini".
namespace rtc::mme {

/// Every key with its default.
IniRows generalRows();
IniRows iosRows();
IniRows ipadRows();
std::vector<ModelRows> modelTable();

/// The values that a key may have.
struct ValueNames {
    struct Value {
        int id;
        const char* name;
    };

    std::string_view key;
    std::vector<Value> values;
};

/// In the order of MME_VALUE_TABLE.
std::span<const ValueNames> valueNames();

} // namespace rtc::mme
