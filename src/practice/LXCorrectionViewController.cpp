/*
 * Builds and sends a form with two uses: asks() switches its title, rows, checks and final command
 * between a question and an error report. The text inputs are tied to the draft, while the picture
 * and the subject are put on screen by showDraft, which has to follow a change to either. submit
 * checks the form, uploads a picture that has no address yet and then calls send. The address
 * stays in the draft, so another submit with the same picture skips the upload.
 */
#include "practice/LXCorrectionViewController.h"

#include "api/client/UserDataCenter.h"
#include "api/course/LXAskAddCommand.h"
#include "api/misc/LXUploadPicCommand.h"
#include "api/practice/LXCorrectAddCommand.h"
#include "app/Failure.h"
#include "app/Waiting.h"
#include "platform/core/Notifications.h"
#include "platform/core/Text.h"
#include "platform/view/text/InputPanel.h"
#include "ui/ImageClick.h"
#include "ui/LXFullScreenImageView.h"

using namespace plain;
using platform::isBlank;

// showDraft writes to the thumbnail and, for a question, to the subject row and looks into
// pickList_, so its first call comes after all of these are set up.
void LXCorrectionViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle(asks() ? "提问" : "纠错");
    auto* form = addFilling<Form>(view());
    form->addGap();
    if (asks()) addQuestionRows(*form);

    auto* row = form->addRow(240);
    content_ = row->add<ui::TextArea>(QRectF(margin - 5, 5, row->width() - 2 * margin + 10, 140),
                                      asks() ? "请详细描述你的问题" : "请描述你发现的错误");
    draft_.keep(&Writing::content, content_);
    thumbnail_ = row->add<ui::ImageView>(QRectF(margin, 153, 72, 72));
    thumbnail_->setContentMode(ui::ContentMode::Fill);
    thumbnail_->setClips(true);
    addImageClick(*thumbnail_, [this](auto&) { pictureTapped(); });
    draft_.onShow = [this] { showDraft(); };
    showDraft();

    form->addBlank(20);
    form->addButton("提交", true, [this] { submit(); });
}

void LXCorrectionViewController::load() {
    if (asks()) return; // the subjects came with the route
    LXCorrectTypeCommand().getCorrectTypeList(weakly(this, [this](auto* output, bool failed) {
        if (!failed) pickList_ = output->list;
    }));
}

void LXCorrectionViewController::addQuestionRows(Form& form) {
    for (const auto& subject : route_.sidArray) pickList_.append({subject.sid, subject.name});
    subject_ = form.addValue("科目", {}, [this] { pickSubject(); });
    auto* title = form.addField("标题", "用一句话概括你的问题");
    draft_.keep(&Writing::title, title);
    // content_ is still null when this is set; it is read only when the student presses return,
    // after viewDidLoad has made the text area.
    title->onReturn = [this] {
        content_->focus();
        return true;
    };
}

void LXCorrectionViewController::pickSubject() {
    draft_.isInHand = true;
    ui::ActionSheet sheet;
    for (const auto& subject : pickList_) sheet.choices << subject.name;
    sheet.onChoice = [this](int choice) {
        // A negative choice leaves the subject as it was. For a question pickList_ is filled once,
        // by addQuestionRows, so the index still fits when the answer comes.
        if (choice < 0) return;
        draft_->sid = pickList_[choice].cid;
        showDraft();
    };
    ui::show(this, sheet);
}

/// Shows the picture and the subject of the draft, which no input shows.
void LXCorrectionViewController::showDraft() {
    const auto& picture = draft_->picture;
    thumbnail_->setImage(picture.isNull() ? ui::Image::named("practice_add_picture") : picture);
    if (!asks()) return;
    // A single subject needs no choice and is taken at once.
    if (pickList_.size() == 1) draft_->sid = pickList_[0].cid;
    const auto subject = std::ranges::find(pickList_, draft_->sid, &LXCorrectTypeListData::cid);
    const bool isKnown = subject != pickList_.end();
    subject_->setText(isKnown ? subject->name : "请选择科目");
    // The draft may name a subject that this route does not offer. Clearing it makes missing() ask
    // for a choice, rather than letting send use an id the student cannot see.
    if (!isKnown) draft_->sid.clear();
}

// The old address belongs to the old picture. If it stayed, submit would skip the upload and send
// the wrong one. A null image removes the picture, and its address with it.
void LXCorrectionViewController::selectWithImage(const ui::Image& image) {
    draft_->picture = image;
    draft_->onpic.clear();
    showDraft();
}

// Without a picture the picker opens, and its result comes back through selectWithImage. With one,
// it is shown full screen, and the callback given there takes it out of the draft.
void LXCorrectionViewController::pictureTapped() {
    if (draft_->picture.isNull()) {
        draft_.isInHand = true;
        LXImagePickerManager::defaultManager().setMyViewController(this);
        return LXImagePickerManager::defaultManager().showInView();
    }
    LXFullScreenImageView::showAttached(this, draft_->picture, *thumbnail_,
                                        [this] { selectWithImage({}); });
}

// Names the first gap in the order of the rows: subject, title, description. Callers test for
// null, so a complete form must not give an empty text.
QString LXCorrectionViewController::missing() const {
    if (asks() && draft_->sid.isEmpty()) return "请选择科目";
    if (asks() && isBlank(draft_->title)) return "请填写标题";
    return isBlank(draft_->content) ? "请填写描述" : QString();
}

void LXCorrectionViewController::submit() {
    if (const auto text = missing(); !text.isNull()) return ui::toast(text);
    ui::InputPanel::shared().dismiss();
    // Nothing to upload: there is no picture, or its address is already known.
    if (draft_->picture.isNull() || !draft_->onpic.isEmpty()) return send();

    // The form lives until its picture is there, as the student may leave it meanwhile. After
    // another sign-in it would go out under the wrong name.
    const auto uploaded = [this, form = shared_from_this(), signIn = UserDataCenter::signIn()](
                              auto* output, bool failed) {
        if (failed) return toastFailure(output);
        const auto url = output->res["url"].toString();
        // A reply without an address counts as a failure. onpic stays empty, so the next submit
        // uploads again.
        if (isBlank(url)) return ui::toast("图片上传失败");
        draft_->onpic = url;
        if (signIn == UserDataCenter::signIn()) send();
    };
    LXUploadPicCommand().startPostUploadPictureWith(draft_->picture.jpeg(1), asks() ? "1" : "3",
                                                    {uploaded, busy(this)});
}

/// The list of questions hears of a new one also when the student has left the form meanwhile.
void LXCorrectionViewController::send() {
    auto leave = weakly(this, [this] { popView(); });
    // This may run after the form is gone, so it holds a copy of asks and reaches the form only
    // through leave.
    const auto sent = [leave, asks = asks()](auto* output, bool failed) mutable {
        if (failed) return toastFailure(output);
        ui::toast(asks ? "提问成功" : "添加成功");
        leave();
        if (asks) platform::notify(routes::askSuccessNotify);
    };
    const auto done = draft_.sending({sent, busy(this)});
    if (asks())
        return LXAskAddCommand().startAddAskWith({.sid = draft_->sid,
                                                  .title = draft_->title,
                                                  .content = draft_->content,
                                                  .onpic = draft_->onpic},
                                                 done);
    // An error report is tied to its object by fid and ftype; it carries no subject or title.
    LXCorrectAddCommand().getCommentListWithDic({.fid = route_.fid,
                                                 .ftype = route_.isInVideo ? "3" : "6",
                                                 .content = draft_->content,
                                                 .onpic = draft_->onpic},
                                                done);
}
