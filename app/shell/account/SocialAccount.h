#pragma once

#include "app/data/User.h"

namespace mirovo {

/// A WeChat or Weibo account that its owner has just authorised. The empty one stands for none.
struct SocialAccount {
    SocialType type = {};
    QString openId = {};
    /// "nickname", "sex" (1 male, 2 female) and "headimgurl"; empty when they couldn't be read.
    QJsonObject userDic = {};
};

} // namespace mirovo
