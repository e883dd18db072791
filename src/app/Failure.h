#pragma once

#include "api/client/LXBaseCommand.h"
#include "platform/view/screens/Dialogs.h"

/// Says why a request failed: in the service's words, when it had any.
inline void toastFailure(const LXBaseCommand_output* output) {
    ui::toast(output && !output->errmsg.isEmpty() ? output->errmsg : "网络链接失败");
}

/// For an answer whose message is for the student either way.
inline void toastAnswer(const LXBaseCommand_output* output, bool failed) {
    if (failed) toastFailure(output);
    else ui::toast(output->errmsg);
}
