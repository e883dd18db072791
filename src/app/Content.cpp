/*
 * Decides for each answer whether it still counts, and whether a failure takes the content's place
 * or only shows as a toast. The request number, `isLoading_` and `isThere_` carry this from one
 * call to the next.
 */
#include "app/Content.h"

#include "app/Failure.h"
#include "app/TipsView.h"
#include "platform/core/Callback.h"

Completion<> Content::completion(std::function<void(LXBaseCommand_output& output)> show,
                                 std::function<void()> onEnded) {
    // Each request keeps its own number: once request 2 is made, answers to request 1 no longer
    // match and are dropped.
    const auto counts = [this, request = ++request_] { return request == request_; };
    if (!isThere_ && !isLoading_) setNotice(view_->add<LoadingView>());
    isLoading_ = true;
    const auto complete = [=, this](LXBaseCommand_output* output, bool hasFailed) {
        if (!counts()) return;
        if (hasFailed) return failed(output);
        // Comes before `show`, so that a notice set there, say for an empty list, stays.
        filled();
        show(*output);
    };
    const auto ended = [=, this] {
        if (!counts()) return;
        isLoading_ = false;
        if (!isThere_) setNotice(nullptr);
        call(onEnded);
    };
    return {weakly(this, complete), weakly(this, ended)};
}

void Content::clear() {
    ++request_;
    isLoading_ = false;
    isThere_ = false;
    setNotice(nullptr);
}

void Content::filled() {
    setNotice(nullptr);
    isThere_ = true;
}

void Content::setNotice(ui::View* notice) {
    if (notice_) notice_->removeFromSuperview();
    notice_ = notice;
    if (notice) isThere_ = false;
}

void Content::failed(const LXBaseCommand_output* output) {
    if (isThere_) return toastFailure(output);
    auto tips = Tips::of(Tips::NetworkFailure);
    if (output && !output->errmsg.isEmpty()) tips = {output->errmsg, tips.hint, {}};
    setNotice(view_->add<TipsView>(tips, view_->size(), weakly(this, load_)));
}
