/*
 * Shows a ticked or an empty box by the button's own selected state, which is the one record of
 * the tick.
 */
#include "ui/Checker.h"

#include "platform/core/Callback.h"

Checker::Checker() {
    setImage(ui::Image::named("icon_checker_unchecked"));
    setImage(ui::Image::named("icon_checker_checked"), Selected);
    onTap = [this] { setChecked(!checked()); };
}

void Checker::setChecked(bool checked) {
    // Setting the present value again stops here, so didSelectedCheckBox isn't told of it.
    if (checked == isSelected()) return;
    setSelected(checked);
    call(didSelectedCheckBox, *this, checked);
}
