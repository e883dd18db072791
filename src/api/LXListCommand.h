#pragma once

#include "api/LXBaseCommand.h"

/// Which part of a list is asked for. Lists with more fields derive from it.
template <int pageSize>
struct PageFields {
    int skip = 0;
    int psize = pageSize;

    static void fields(auto&& field) {
        field("skip", &PageFields::skip);
        field("psize", &PageFields::psize);
    }
};

/// The part that came, with what the service says about it.
template <class Row, class Count = QString>
struct ListPage {
    Count total{};
    Count skip{};
    Count psize{};
    QList<Row> list;

    static void fields(auto&& field) {
        field("total", &ListPage::total);
        field("skip", &ListPage::skip);
        field("psize", &ListPage::psize);
        field("list", &ListPage::list);
    }
};

/// A list that comes in pages, kept by its screen from page to page.
template <class Input, class Output>
class LXListCommand : public LXCommand<Input, Output> {
public:
    using typename LXCommand<Input, Output>::Completion;

protected:
    using LXCommand<Input, Output>::LXCommand;

    /// Asks for the first page, or for the one after the last. A refresh drops the answers that are
    /// still on their way. After a failure the next call asks for the same page again.
    void startPage(bool refresh, Completion completion) {
        if (refresh) {
            pages_->isReplaced = true;
            pages_ = std::make_shared<Pages>(Pages{.arrived = pages_->arrived});
        }
        auto& skip = this->input.skip;
        const int last = pages_->running ? skip : pages_->arrived;
        skip = refresh ? 0 : last + this->input.psize;
        ++pages_->running;

        const auto complete = [pages = pages_, sent = skip, next = std::move(completion.complete)](
                                  Output* page, bool failed) {
            if (pages->isReplaced) return;
            if (!failed) pages->arrived = sent;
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
        int arrived = 0; // `skip` of the page that came last
        int running = 0; // requests on their way
        bool isReplaced = false;
    };
    std::shared_ptr<Pages> pages_ = std::make_shared<Pages>();
};
