#pragma once

#include "platform/view/screens/Dialogs.h"

/// What every form asks of a mobile number. The student is told when it doesn't pass.
inline bool acceptsPhone(const QString& text) {
    const bool passes = text.size() == 11 && text.startsWith('1');
    if (!passes) ui::toast("请输入正确的手机号");
    return passes;
}
