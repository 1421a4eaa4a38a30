#pragma once

#include "app/data/User.h"
#include "app/shell/city/AddressPickerView.h"

namespace mirovo {

/// The profile that a user is completing.
class PerfectInformationVM {
public:
    static constexpr int Female = 0;
    static constexpr int Male = 1;

    PerfectInformationVM();

    Property<QString> nickName;
    Property<int> sex{User::SexUnchanged};
    Property<Address> address;
    /// The bytes of the avatar. It starts as the placeholder, so only a social picture that can't be had empties it.
    Property<QByteArray> cameraData;

    static QImage placeholderAvatar();
    void setAvatar(const QImage& image);
    /// Takes the nickname and the sex of a `SocialAccount`.
    void prefill(const QJsonObject& userDic);

    // What the rows read.
    Signal<QString> sexText() const;
    Signal<QString> locationText() const;
    /// Whether the profile may be saved; it may without a sex.
    Signal<bool> validResidenceBtnSignal() const;
};

} // namespace mirovo
