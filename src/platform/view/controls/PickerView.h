#pragma once

#include <functional>
#include <vector>

#include "platform/view/base/View.h"

namespace ui {

/// Wheels of rows side by side. The row in the middle is the picked one, also while its wheel
/// turns. The wheels behind it may depend on it, and are reloaded then. A reload ends what turns
/// and keeps the picked row, cut to the new count.
class PickerView : public View {
public:
    explicit PickerView(const QRectF& frame = {});

    std::function<int()> wheels; // none: 1
    std::function<int(int wheel)> rows;
    std::function<QString(int wheel, int row)> title;
    std::function<void(int wheel, int row)> onPick; // by hand, when the wheel has stopped

    void reload();
    void reload(int wheel);
    void pick(int wheel, int row, bool animated = false); // reports nothing
    int picked(int wheel) const;                          // -1 in an empty wheel

    void layoutSubviews() override;

protected:
    bool draws() const override { return true; }
    void draw(QPainter& painter) override;

private:
    class Wheel;
    std::vector<Wheel*> wheels_;
};

} // namespace ui
