#pragma once

#include <QString>
#include <functional>

#include "api/account/AccountFields.h"
#include "app/routes/Screens.h"

namespace routes {

struct SignIn {};

struct Register {};

struct ResetPassword {
    QString title{}; // null: that of a password change
};

/// For a student who came through QQ or Weibo and has no account yet.
struct BindAccount {
    LinkedAccountFields snsAccountDic;
};

struct CompleteInfo {};

struct MyZone {};

struct ChangeSubject {
    /// The saved subjects, each list joined by commas; empty texts when the student backs out.
    std::function<void(const QString& ids, const QString& names)> onBack{};
};

} // namespace routes
