/*
 * Keeps what is typed into forms in one list shared by all pages and lends each entry out by
 * reference count. The list holds one reference and a form or a running request adds its own, so a
 * count of 1 means that an entry is free. When a form closes or a request ends, a notification
 * goes round, and an idle form with nothing begun picks again through next().
 */
#include "app/Draft.h"

#include <algorithm>
#include <list>

#include "api/client/UserDataCenter.h"
#include "platform/core/Callback.h"
#include "platform/core/Clock.h"
#include "platform/core/Notifications.h"
#include "platform/view/text/InputPanel.h"

namespace {

std::list<std::shared_ptr<Writing>> all; // the last shown one first

/// What a form or a request had, others may have.
constexpr auto letGoNotify = "DraftLetGoNotify";
void letGo() {
    // Sent later, so that a closing form has dropped its reference by then; told at once, the
    // others would still count its writing as taken.
    platform::later([] { platform::notify(letGoNotify); });
}

QString signedInUid() { return UserDataCenter::defaultCenter().signedInUid(); }

/// Whether another student has signed in since.
bool isOfAnother(const Writing& writing) {
    const auto uid = signedInUid();
    return !uid.isEmpty() && !writing.uid.isEmpty() && uid != writing.uid;
}

} // namespace

bool Writing::isBegun() const {
    return !(title + content + contact).isEmpty() || !picture.isNull();
}

Draft::Draft(const QString& page) : page_(page) {
    platform::observe(this, letGoNotify, [this] {
        const bool isBusy = isInHand || ui::InputPanel::shared().isComposing();
        if (writing_->isBegun() || isBusy) call(onShow);
        else next();
    });
    platform::observe(this, userUpdatedNotify, [this] { // a guest may have signed in
        if (writing_->uid.isEmpty()) writing_->uid = signedInUid();
    });
    next();
}

Draft::~Draft() { letGo(); }

void Draft::keep(QString Writing::*part, ui::TextInput* input) {
    inputs_.emplace_back(part, input);
    input->setText(writing_.get()->*part);
    // Looks up writing_ at each edit, because next() swaps the writing under the same input.
    input->onChange = weakly(this, [this, part, input] { writing_.get()->*part = input->text(); });
}

void Draft::next() {
    isInHand = false;
    // The uid is carried over from the writing before; only the constructor's call, which has none
    // yet, asks who is signed in.
    const auto uid = writing_ ? writing_->uid : signedInUid();
    writing_.reset(); // free again, unless a request sends it
    const auto isFree = [&](const auto& other) {
        return other.use_count() == 1 && other->page == page_ &&
               (other->uid == uid || other->uid.isEmpty()) && // she was a guest
               (other->about == about || other->about.isNull());
    };
    // Begun writing goes before blank, and the last shown before older. A refused text is thus
    // found again, but only once its request has let go of it.
    auto found = std::ranges::find_if(
        all, [&](const auto& other) { return other->isBegun() && isFree(other); });
    if (found == all.end()) found = std::ranges::find_if(all, isFree);
    if (found == all.end()) found = all.insert(found, std::make_shared<Writing>());
    all.splice(all.begin(), all, found);
    writing_ = *found;
    writing_->uid = uid;
    writing_->page = page_;
    writing_->about = about;
    for (const auto& [part, input] : inputs_) input->setText(writing_.get()->*part);
    call(onShow);
}

bool Draft::isSending() const {
    return std::ranges::any_of(all, [&](const auto& other) {
        return other->isOnItsWay && other->page == page_ && other->uid == writing_->uid;
    });
}

Completion<> Draft::sending(Completion<> done) const {
    writing_->isOnItsWay = true;
    return {[writing = writing_, complete = std::move(done.complete)](auto* output, bool failed) {
                // An accepted writing leaves the list before the caller hears of it, so no form
                // can find it again. The captured pointer keeps it alive for the next line.
                if (!failed) std::erase(all, writing);
                if (!isOfAnother(*writing)) call(complete, output, failed);
            },
            [writing = writing_, ended = std::move(done.ended)] {
                writing->isOnItsWay = false;
                letGo();
                call(ended);
            }};
}
