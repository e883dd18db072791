#include "app/Draft.h"

#include <algorithm>
#include <map>

#include "api/client/UserDataCenter.h"
#include "platform/core/Callback.h"

bool Writing::isBegun() const {
    return !(title + content + contact).isEmpty() || !picture.isNull();
}

Draft::Writings& Draft::of(const QString& page) {
    static std::map<QString, Writings> all;
    return all[UserDataCenter::defaultCenter().signedInUid() + ' ' + page];
}

Draft::Draft(const QString& page) : all_(of(page)) { next(); }

void Draft::keep(QString Writing::*part, ui::TextInput* input) {
    inputs_.emplace_back(part, input);
    input->setText(writing_.get()->*part);
    input->onChange = weakly(this, [this, part, input] { writing_.get()->*part = input->text(); });
}

void Draft::next() {
    const auto waiting = std::ranges::find_if(all_, [this](const auto& other) {
        return other->isBegun() && !other->isAway &&
               (other->about == about || other->about.isNull());
    });
    if (waiting != all_.end()) {
        writing_ = *waiting;
    } else if (!writing_ || writing_->isBegun()) {
        std::erase_if(all_, [](const auto& other) { // empty, and in no form
            return !other->isBegun() && other.use_count() == 1;
        });
        writing_ = all_.emplace_front(std::make_shared<Writing>());
    }
    writing_->about = about;
    for (const auto& [part, input] : inputs_) input->setText(writing_.get()->*part);
    call(onShow);
}

Completion<> Draft::sending(Completion<> done) const {
    writing_->isAway = true;
    return {[writing = writing_, &all = all_, complete = std::move(done.complete)](auto* output,
                                                                                   bool failed) {
                if (!failed) std::erase(all, writing);
                call(complete, output, failed);
            },
            [writing = writing_, ended = std::move(done.ended)] {
                writing->isAway = false; // `complete` runs next, and drops what was accepted
                call(ended);
            }};
}
