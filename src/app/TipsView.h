#pragma once

#include <functional>

#include "platform/view/controls/Button.h"

/// What a page says in place of its content. A null title or picture stands for "nothing here".
struct Tips {
    QString title;
    QString hint;
    QString imageName;

    enum Type { NetworkFailure, Empty, Error, EmptyCart, NoCachedCourse };
    static Tips of(Type type);
};

/// Tips in the middle of a view of the given size.
class TipsView : public ui::Control {
public:
    TipsView(const Tips& tips, const QSizeF& room, std::function<void()> onTouch = {});
};
