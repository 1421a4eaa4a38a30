#include "app/shell/text/StringUtil.h"

namespace mirovo {

QString StringUtil::phoneConvert(const QString& phone) {
    return phone.size() > 10 ? QString(phone).replace(3, 4, "****") : QString();
}

} // namespace mirovo
