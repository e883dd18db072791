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

/// A list that comes in pages, kept by its screen from page to page.
template <class Input, class Output>
class LXListCommand : public LXCommand<Input, Output> {
public:
    using typename LXCommand<Input, Output>::Completion;

protected:
    using LXCommand<Input, Output>::LXCommand;

    /// Asks for the first page, or for the one after the last. A refresh drops the answers that are
    /// still on their way. After a failure the next call asks for the same page again.
    void startPage(bool refresh, Completion complete) {
        auto& skip = this->input.skip;
        if (refresh) {
            ++listing_;
            running_ = 0;
        }
        skip = refresh ? 0 : skip + this->input.psize;
        ++running_;

        enum { Gone, Replaced, Current };
        const auto standing = [this, life = this->life(), listing = listing_] {
            return life.expired() ? Gone : listing != listing_ ? Replaced : Current;
        };
        this->startGet({[=, this, sent = skip, next = std::move(complete.complete)](Output* page,
                                                                                    bool failed) {
                            if (standing() == Replaced) return;
                            if (standing() == Current && !failed) {
                                arrived_ = sent;
                                if (!running_) this->input.skip = sent;
                            }
                            if (next) next(page, failed);
                        },
                        [=, this, next = std::move(complete.ended)] {
                            if (standing() == Current && !--running_) this->input.skip = arrived_;
                            if (next) next();
                        }});
    }

private:
    int arrived_ = 0; // `skip` of the page that came last
    int running_ = 0; // pages on their way
    int listing_ = 0; // counts the refreshes
};
