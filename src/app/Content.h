#pragma once

#include <QPointer>

#include "api/client/LXBaseCommand.h"
#include "platform/view/base/View.h"

/// The content that a view gets from the service. Until it is there, the view says that it loads,
/// or what failed, and a tap on that asks again. Later the content stays while it is asked for
/// again, and a toast says what failed. A late answer of a replaced request is dropped.
class Content : public platform::Living {
public:
    Content(ui::View* view, std::function<void()> load) : view_(view), load_(std::move(load)) {}

    /// The completion of a request for the content. `show` gets the answers that count, `onEnded`
    /// runs before the last one.
    Completion<> completion(std::function<void(LXBaseCommand_output& output)> show,
                            std::function<void()> onEnded = {});
    bool isLoading() const { return isLoading_; }
    void clear();  // other content is to come
    void filled(); // the content is there, whoever has asked for it
    void failed(const LXBaseCommand_output* output); // says why, in its place if there is none

    /// Shows tips or the loading animation in place of the content and of the last notice. Null
    /// takes that away.
    void setNotice(ui::View* notice);

private:
    ui::View* view_;
    std::function<void()> load_;
    QPointer<ui::View> notice_; // the view that holds it may go first
    int request_ = 0;           // the number of the only request that counts
    bool isLoading_ = false;
    bool isThere_ = false;
};

/// Turns a function that shows an answer into the completion of any request for it.
template <class Show>
class Loading {
public:
    Loading(Content& content, Show show) : content_(content), show_(std::move(show)) {}

    template <class Output>
    operator Completion<Output>() const {
        return content_.completion([show = show_](LXBaseCommand_output& output) mutable {
            show(static_cast<Output&>(output));
        });
    }

private:
    Content& content_;
    Show show_;
};
