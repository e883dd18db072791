#include "app/Draft.h"

#include <map>

#include "api/client/UserDataCenter.h"
#include "platform/core/Callback.h"

Draft::Draft(const QString& page) {
    static std::map<QString, QVariantMap> drafts;
    fields_ = &drafts[UserDataCenter::defaultCenter().signedInUid() + ' ' + page];
}

void Draft::set(const QString& name, const QVariant& value) const {
    fields_->insert(name, value);
    if (!value.isValid() || value == "") fields_->remove(name);
}

void Draft::keep(const QString& name, ui::TextInput* input) const {
    const auto text = fields_->value(name).toString();
    if (input->text().isEmpty() && !text.isEmpty()) input->setText(text);
    input->onChange = [draft = *this, name, input] { draft.set(name, input->text()); };
}

Completion<> Draft::sending(Completion<> done) const {
    const auto sent = std::make_shared<QVariantMap>(std::exchange(*fields_, {}));
    return {
        [draft = fields_, sent, complete = std::move(done.complete)](auto* output, bool failed) {
            if (!failed && !sent->contains("content")) draft->clear();
            call(complete, output, failed);
        },
        [draft = fields_, sent, ended = std::move(done.ended)] {
            if (!draft->contains("content")) draft->swap(*sent); // the answer is read next
            call(ended);
        }};
}
