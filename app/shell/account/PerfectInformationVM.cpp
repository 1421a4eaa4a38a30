#include "app/shell/account/PerfectInformationVM.h"

#include "app/base/Combine.h"
#include "app/base/Jpeg.h"
#include "app/base/Mapper.h"

namespace mirovo {

namespace {

constexpr auto NotChosen = "请选择";

} // namespace

void PerfectInformationVM::setAvatar(const QImage& image) {
    cameraData = jpegData(image, 0.75);
}

void PerfectInformationVM::adopt(const User& user) {
    nickName = user.nickName();
    sex = user.sex().isSet() ? user.sex().toInt() : User::SexUnchanged;
    address = Address{{}, user.city(), user.cityId()};
    avatarUrl = user.avatar();
}

void PerfectInformationVM::prefill(const QJsonObject& userDic) {
    if (nickName().isEmpty())
        nickName = userDic["nickname"].toString();
    const auto socialSex = numberOf(userDic["sex"]).toInt();
    if (sex() == User::SexUnchanged && (socialSex == 1 || socialSex == 2))
        sex = socialSex == 1 ? Male : Female;
}

Signal<QString> PerfectInformationVM::sexText() const {
    return sex.signal().map([](int chosen) -> QString {
        return chosen == Male ? "男" : chosen == Female ? "女" : NotChosen;
    });
}

Signal<QString> PerfectInformationVM::locationText() const {
    return address.signal().map([](const Address& chosen) -> QString {
        return chosen.city.isEmpty() ? QString(NotChosen) : chosen.province + chosen.city;
    });
}

Signal<QStringList> PerfectInformationVM::missing() const {
    const auto list = [](const QString& stored, const QByteArray& photo, const QString& name, int chosenSex,
                         const Address& home) {
        QStringList missing;
        for (const auto& [isMissing, part] : {std::pair{stored.isEmpty() && photo.isEmpty(), "头像"},
                                              {name.trimmed().isEmpty(), "昵称"},
                                              {chosenSex == User::SexUnchanged, "性别"},
                                              {home.city.isEmpty(), "城市"}})
            if (isMissing)
                missing << part;
        return missing;
    };
    return combineLatest(avatarUrl.signal(), cameraData.signal(), nickName.signal(), sex.signal(), address.signal())
        .map(list);
}

Signal<bool> PerfectInformationVM::validResidenceBtnSignal() const {
    return missing().map([](const QStringList& parts) { return parts.isEmpty(); });
}

} // namespace mirovo
