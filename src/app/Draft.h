#pragma once

#include "api/client/LXBaseCommand.h"
#include "platform/view/text/TextInput.h"

/// What the student has begun to write, by the names with which it is sent ("content" is the text):
/// it is still there when its page is opened again, until the service has accepted it. Another
/// student has drafts of her own.
class Draft {
public:
    explicit Draft(const QString& page); // and what it is about

    const QVariantMap& fields() const { return *fields_; }
    void set(const QString& name, const QVariant& value) const; // an empty text takes it out
    /// An empty text field shows what was written there, and each change of it is kept.
    void keep(const QString& name, ui::TextInput* input) const;

    /// For the request that sends it. It is away meanwhile, and back unless it was accepted or she
    /// has begun another, also when the page has closed or the sign-in has ended.
    Completion<> sending(Completion<> done) const;

private:
    QVariantMap* fields_;
};
