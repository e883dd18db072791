#pragma once

#include <QString>
#include <QVariantMap>
#include <functional>

#include "app/routes/Screens.h"

namespace routes {

struct SignIn {
    static constexpr auto screen = "LXLoginViewController";
};

struct Register {
    static constexpr auto screen = "LXRegisterViewController";
};

struct ResetPassword {
    static constexpr auto screen = "LXResetPwdCodeViewController";
    QString title{}; // null: that of a password change
};

/// For a student who came through QQ or Weibo and has no account yet.
struct BindAccount {
    static constexpr auto screen = "LXThirdLoginViewController";
    QVariantMap snsAccountDic;
};

struct CompleteInfo {
    static constexpr auto screen = "LXCompleteInfoViewController";
};

struct MyZone {
    static constexpr auto screen = "LXMyZoneViewController";
};

struct ChangeSubject {
    static constexpr auto screen = "LXChangeSubjectViewController";
    /// The saved subjects, each list joined by commas; empty texts when the student backs out.
    std::function<void(const QString& ids, const QString& names)> onBack{};
};

} // namespace routes
