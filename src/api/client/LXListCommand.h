#pragma once

#include <algorithm>

#include "api/client/LXBaseCommand.h"

/// Which part of a list is asked for. Lists with more fields derive from it.
template <int pageSize>
struct PageFields {
    int skip = 0;
    int psize = pageSize;

    static void fields(auto& m, auto&& field) { field(NAMED(skip, psize)); }
};

/// The part that came, with what the service says about it.
template <class Row, class Count = QString>
struct ListPage {
    Count total{};
    Count skip{};
    Count psize{};
    QList<Row> list;

    static void fields(auto& m, auto&& field) { field(NAMED(total, skip, psize, list)); }
};

/// A list that comes in pages, kept by its screen from page to page.
template <class Input, class Output>
class LXListCommand : public LXCommand<Input, Output> {
public:
    using typename LXCommand<Input, Output>::Completion;

    /// The service's list has lost a row that had come, so those behind it have moved up.
    void rowLeft() {
        if (pages_->end) --*pages_->end;
    }

protected:
    using LXCommand<Input, Output>::LXCommand;

    /// Asks for the first page, or for the one after the last. A refresh drops the answers that are
    /// still on their way. After a failure the next call asks for the same page again.
    void startPage(bool refresh, Completion completion) {
        if (refresh) {
            pages_->isReplaced = true;
            pages_ = std::make_shared<Pages>(Pages{.end = pages_->end.value_or(0)});
        }
        auto& skip = this->input.skip;
        const int size = this->input.psize;
        skip = refresh ? 0 : pages_->running ? skip + size : pages_->end.value_or(size);
        ++pages_->running;

        const auto complete = [pages = pages_, refresh, end = skip + size,
                               next = std::move(completion.complete)](Output* page, bool failed) {
            if (pages->isReplaced) return;
            if (!failed) pages->end = refresh ? end : std::max(pages->end.value_or(0), end);
            if (next) next(page, failed);
        };
        const auto ended = [pages = pages_, next = std::move(completion.ended)] {
            --pages->running;
            if (next) next();
        };
        this->startGetWithComplete({complete, ended});
    }

private:
    /// What is known of the list since its last refresh.
    struct Pages {
        std::optional<int> end; // of the pages that came; a new command stands behind the first
        int running = 0;        // requests on their way
        bool isReplaced = false;
    };
    std::shared_ptr<Pages> pages_ = std::make_shared<Pages>();
};
