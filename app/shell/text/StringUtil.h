#pragma once

#include <QString>

namespace mirovo {

class StringUtil {
public:
    /// "138****8000"; the null text for what is too short to be a mobile number.
    static QString phoneConvert(const QString& phone);
};

} // namespace mirovo
