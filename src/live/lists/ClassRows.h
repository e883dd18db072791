#pragma once

#include "api/lessons/LXVideoLiveDetailCommand.h"
#include "platform/view/controls/Button.h"
#include "platform/view/scroll/TableView.h"

/// The values of LXLiveDetailSubSonData::state.
enum ClassState { ClassNotBegun, ClassOnAir, ClassOver, ClassReplayable };

/// Above a course's classes: the one that is on air or comes next, and how many there are.
class LXTableHeader : public ui::View {
public:
    LXTableHeader(const LXLiveDetailSubSonData& subject, int subjectCount,
                  std::function<void()> onTap);
};

/// A chapter's number and name, at the top of its time line.
class LXVideoLiveHeader : public ui::View {
public:
    static constexpr double rowHeight = 41;

    LXVideoLiveHeader();
    void secionheaderForData(const LXLiveDetailSublistData& chapter, int section);

private:
    ui::Label* numberLabel_;
    ui::Label* titleLabel_;
};

/// A class on the time line.
class LXVideoLiveDetailTableViewCell : public ui::TableCell {
public:
    static constexpr double rowHeight = 93;

    LXVideoLiveDetailTableViewCell();
    void cellForData(const LXLiveDetailSubSonData& data);

private:
    ui::Label* titleLabel_;
    ui::Label* eventButton_; // only looks like one: the whole row takes the tap
    ui::Label* liveLabel_;
    ui::Label* playbackLabel_;
};
