#pragma once

#include "api/course/LXAskDetailCommand.h"
#include "platform/view/base/View.h"

/// A question above its answers; as high as it needs.
class LXStudyCommentTableHeaderView : public ui::View {
public:
    explicit LXStudyCommentTableHeaderView(const LXAskDetailInfoData& question);
};
