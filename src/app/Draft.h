#pragma once

#include "api/client/LXBaseCommand.h"
#include "platform/view/pictures/Image.h"
#include "platform/view/text/TextInput.h"

/// What the student writes in a form: it is sent, refused and found again as one thing. The form,
/// or the request that sends it, has it alone.
struct Writing {
    QString uid; // hers; empty for a guest
    QString page;
    QString about; // the lesson, where a page has several
    QString sid;   // the subject
    QString title;
    QString content;
    QString contact;
    ui::Image picture;
    QString onpic;           // the picture's address, once it is uploaded
    bool isOnItsWay = false; // to the service

    bool isBegun() const; // a subject alone is nothing yet
};

/// What stands in a form. It is there again when the page is opened again, until the service has
/// accepted it. What was refused waits behind what she has begun meanwhile. Another student has
/// drafts of her own.
class Draft : public platform::Living {
public:
    explicit Draft(const QString& page); // and what it is about
    ~Draft() override;

    Writing* operator->() const { return writing_.get(); }
    const std::shared_ptr<Writing>& writing() const { return writing_; } // for later answers
    void keep(QString Writing::*part, ui::TextInput* input); // the input edits that part
    std::function<void()> onShow; // shows what the inputs don't; also after each answer
    QString about; // what comes next; what was begun before the page knew is about the first one
    void next();   // shows what she has begun, or else what waits
    bool isInHand = false; // she picks something for it, so that nothing else may take its place

    /// The completion of the request that sends the writing, also when the page closes or the
    /// sign-in ends meanwhile. Another student doesn't hear what became of it.
    Completion<> sending(Completion<> done) const;
    /// Whether anything that she wrote here is on its way, also from a page that she has left.
    bool isSending() const;

private:
    QString page_;
    std::shared_ptr<Writing> writing_;
    std::vector<std::pair<QString Writing::*, ui::TextInput*>> inputs_;
};
