#pragma once

#include "platform/view/controls/Button.h"

/// A box to tick, with a title beside it.
class Checker : public ui::Button {
public:
    Checker();

    void setChecked(bool checked);
    bool checked() const { return isSelected(); }
    std::function<void(Checker& box, bool checked)> didSelectedCheckBox; // at each change
};
