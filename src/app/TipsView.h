#pragma once

#include <functional>

#include "platform/core/Clock.h"
#include "platform/view/pictures/ImageView.h"
#include "platform/view/scroll/ScrollView.h"

/// What a page says in place of its content. A null title or picture stands for "nothing here".
struct Tips {
    QString title;
    QString hint;
    QString imageName;

    enum Type { NetworkFailure, Empty, Error, EmptyCart, NoCachedCourse };
    static Tips of(Type type);
};

/// Tips in the middle of a view of the given size. What doesn't fit into that is scrolled.
class TipsView : public ui::ScrollView {
public:
    TipsView(const Tips& tips, const QSizeF& room, std::function<void()> onTouch = {});
};

/// Says in the middle of a view that it loads, but only once that takes a moment: for an answer
/// that is there at once it would flash.
class LoadingView : public ui::ImageView {
public:
    LoadingView();

private:
    platform::Timer delay_;
};
