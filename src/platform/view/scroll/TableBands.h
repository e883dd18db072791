#pragma once

#include <QString>
#include <functional>
#include <map>
#include <typeinfo>

#include "platform/view/scroll/TableRows.h"

namespace ui {

class View;

/// Headers and footers that are used again. They stay in their table, hidden while unused.
class SpareBands {
public:
    void adopt(View* view, const QString& identifier) { kept_[view] = {identifier}; }
    View* take(const QString& identifier, const std::type_info& type); // null when none is spare
    void leave(View* view); // destroys one that wasn't adopted

private:
    struct Use {
        QString identifier;
        bool isSpare = false;
    };
    std::map<View*, Use> kept_;
};

/// The headers of the sections that can be seen, or their footers.
class TableBands {
public:
    using Span = TableRows::Span;
    struct Look {
        double width;
        std::function<Span(int section)> place; // no height: there is none
        std::function<View*(int section)> make; // in the table; may be null
    };

    explicit TableBands(SpareBands& spare) : spare_(spare) {}

    /// Makes the bands that have come into view, takes away those that have left it.
    void layout(const TableRows& rows, const Span& seen, const Look& look);
    void drop(int section);
    void clear();

private:
    SpareBands& spare_;
    std::map<int, View*> views_;
};

} // namespace ui
