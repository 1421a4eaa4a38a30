#include "app/shell/account/PerfectInformationVM.h"

#include "app/base/Combine.h"
#include "app/base/Jpeg.h"
#include "app/base/Mapper.h"
#include "app/ui/pictures/Images.h"

namespace mirovo {

namespace {

constexpr auto NotChosen = "请选择";

} // namespace

PerfectInformationVM::PerfectInformationVM() {
    setAvatar(placeholderAvatar());
}

QImage PerfectInformationVM::placeholderAvatar() {
    return imageNamed("icon_push_head");
}

void PerfectInformationVM::setAvatar(const QImage& image) {
    cameraData = jpegData(image, 0.75);
}

void PerfectInformationVM::prefill(const QJsonObject& userDic) {
    nickName = userDic["nickname"].toString();
    const auto socialSex = numberOf(userDic["sex"]).toInt();
    sex = socialSex == 1 ? Male : socialSex == 2 ? Female : User::SexUnchanged;
}

Signal<QString> PerfectInformationVM::sexText() const {
    return sex.signal().map([](int chosen) -> QString {
        return chosen == Male ? "男" : chosen == Female ? "女" : NotChosen;
    });
}

Signal<QString> PerfectInformationVM::locationText() const {
    return address.signal().map([](const Address& chosen) -> QString {
        return chosen.cityId.isEmpty() ? QString(NotChosen) : chosen.province + chosen.city;
    });
}

Signal<bool> PerfectInformationVM::validResidenceBtnSignal() const {
    return combineLatest(nickName.signal(), address.signal(), cameraData.signal())
        .map([](const QString& name, const Address& chosen, const QByteArray& avatar) {
            return !name.isEmpty() && !chosen.cityId.isEmpty() && !avatar.isEmpty();
        });
}

} // namespace mirovo
