#pragma once

#include <functional>

#include "api/shop/LXAddCartCommand.h"
#include "platform/view/base/View.h"

/// Asks whether a goods shall take the place of similar ones in the cart: a panel at the bottom of
/// its frame. The caller places, animates and removes it.
class LXReplaceView : public ui::View {
public:
    struct Group {
        QString title;
        QList<LXConflictData> data;
    };
    enum class Event { Cancel, Replace };

    explicit LXReplaceView(const QRectF& frame);

    QList<Group> dataArray;
    void reloadView();
    std::function<void(Event)> onEvent;

    void touchBegan(const ui::Touch&) override {}
    void touchEnded(const ui::Touch&) override {}

private:
    double addGroup(ui::View* list, const Group& group, double top);
    void addButton(ui::View* panel, const QString& title, Event event);
};
