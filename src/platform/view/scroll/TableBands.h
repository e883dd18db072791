#pragma once

#include <functional>
#include <map>

#include "platform/view/scroll/TableRows.h"

namespace ui {

class View;

/// The headers of the sections that can be seen, or their footers.
class TableBands {
public:
    using Span = TableRows::Span;
    struct Look {
        double width;
        std::function<Span(int section)> place; // no height: there is none
        std::function<View*(int section)> make; // in the table; may be null
    };

    /// Makes those that have come into view, takes away those that have left it.
    void layout(const TableRows& rows, const Span& seen, const Look& look);
    void drop(int section);
    void clear();

private:
    std::map<int, View*> views_;
};

} // namespace ui
