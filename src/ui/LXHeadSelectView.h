#pragma once

#include <functional>
#include <vector>

#include "platform/view/controls/Button.h"

/// A strip of equally wide titles, with a bar that slides to the chosen one.
class LXHeadSelectView : public ui::View {
public:
    explicit LXHeadSelectView(const QRectF& frame = {});

    void setItems(const QStringList& items);
    void setSelectIndex(int index); // by code: nobody is told
    int selectIndex() const { return selectIndex_; }
    std::function<void(int index)> selectBlock; // after each tap, also on the chosen title

    void hiddenBottomLine(); // the bar: only the title's colour then tells which is chosen

    void layoutSubviews() override;

private:
    void buttonClick(int index);
    void markSelected();
    void placeBar();
    double titleWidth() const;

    std::vector<ui::Button*> buttons_;
    int selectIndex_ = 0;
    ui::View* bottomLine_;
    ui::View* selectionBar_;
};
