#pragma once

#include "api/client/LXBaseCommand.h"
#include "platform/view/screens/Dialogs.h"

/// Says why a request failed: in the service's words, when it had any.
inline void toastFailure(const LXBaseCommand_output* output) {
    ui::toast(output && !output->errmsg.isEmpty() ? output->errmsg : "网络链接失败");
}

/// Shows the service's answer, also when the request didn't fail.
inline void toastAnswer(const LXBaseCommand_output* output, bool failed) {
    if (failed) toastFailure(output);
    else ui::toast(output->errmsg);
}
