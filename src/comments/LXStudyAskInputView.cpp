/*
 * Shows a strip that invites the student to write, and moves a text entry in and out above the
 * keyboard. A tap on the strip, or a call for a reply, goes through open(), which focuses the
 * field; the keyboard's signals then run placeEntry(). Return runs send(), which hands the text to
 * the delegate together with the kind of comment that open() noted. The draft drives the strip's
 * picture and its sending text.
 */
#include "comments/LXStudyAskInputView.h"

#include "app/views/PlainLook.h"
#include "platform/core/Text.h"
#include "platform/view/pictures/ImageView.h"
#include "platform/view/screens/Dialogs.h"
#include "platform/view/text/InputPanel.h"

namespace {

constexpr double entryPadding = 5;

void frameInWhite(ui::View& field) {
    field.setBackgroundColor(Qt::white);
    field.setCornerRadius(3);
    field.setBorder(0.5, artwork::borderGray);
}

} // namespace

LXStudyAskButtonCell::LXStudyAskButtonCell(Style style)
    : View({0, 0, ui::screenWidth(), stripHeight}),
      cameraButton(add<ui::Button>(QRectF(3, 0, stripHeight, stripHeight))),
      askButton(add<ui::Button>()),
      invitation_(style == TextOnly ? "我来说几句" : "我来说两句...") {
    setBackgroundColor(ui::rgb(243, 243, 243));
    plain::addFill(this, {0, 0, width(), 0.5}, artwork::borderGray);
    cameraButton->setHidden(style == TextOnly);

    // The camera button ends at 3 + 44 = 47, so the ask button starts at 50 beside it. On a screen
    // 375 wide it is then 315 wide, and 355 without the camera.
    const double left = style == TextOnly ? 10 : 50;
    askButton->setFrame(left, 7, width() - left - 10, 30);
    frameInWhite(*askButton);
    askButton->add<ui::ImageView>(ui::Image::named("dayi_ask"))->setCenter({13, 15});
    prompt_ = plain::addText(askButton, askButton->bounds().adjusted(28, 0, 0, 0), invitation_, 11,
                             artwork::gray);
}

void LXStudyAskButtonCell::setSending(bool isSending) {
    prompt_->setText(isSending ? "正在发送…" : invitation_);
}

// `textView_` is built inside `entryBar_`, and fields are initialised in the order of their
// declaration, so `entryBar_` must stay declared before it. The gray cover is added before the bar
// and therefore lies beneath it.
LXStudyAskInputView::LXStudyAskInputView(Style style, ui::View* superView, const QString& page)
    : View({0, 0, ui::screenWidth(), LXStudyAskButtonCell::stripHeight}),
      draft(page),
      strip_(add<LXStudyAskButtonCell>(style)),
      inputGrayBgView_(superView->add<ui::Control>(QRectF({0, 0}, ui::screenSize()))),
      entryBar_(superView->add<ui::View>()),
      textView_(entryBar_->add<ui::TextArea>(QRectF(10, entryPadding, width() - 20, 40), "评论",
                                             ui::systemFont(16))) {
    strip_->askButton->onTap = [this] { showTextView(); };
    strip_->cameraButton->onTap = [this] {
        if (myDelegate) myDelegate->cameraMethodWith(*strip_->cameraButton);
    };
    draft.onShow = [this] {
        updateCameraViewWith(draft->picture);
        strip_->setSending(draft.isSending());
    };
    // Called once by hand, so that the strip matches the draft from the start and not just after
    // its next change.
    draft.onShow();

    inputGrayBgView_->onTap = [] { ui::InputPanel::shared().dismiss(); };
    entryBar_->setBackgroundColor(ui::rgb(242, 242, 242));
    frameInWhite(*textView_);
    textView_->setGrows(1, 4);
    draft.keep(&Writing::content, textView_);
    textView_->setReturnKey(ui::ReturnKey::Send);
    // The field belongs to the screen's view and may outlast this strip, so its callbacks are
    // bound weakly to the strip.
    textView_->willChangeHeight = weakly(this, [this](double height) { placeEntry(height); });
    textView_->onReturn = weakly(this, [this] {
        send();
        return true;
    });

    // Takes whatever arguments the two signals bring and ignores them. The field can be gone
    // before this view is, hence the look at its life before its height is read.
    const auto follow = [this](auto&&...) {
        if (textView_ && !textView_->life().expired()) placeEntry(textView_->height());
    };
    ui::InputPanel::shared().willChangeFrame.connect(this, follow);
    ui::InputPanel::shared().willHide.connect(this, follow);
    follow();
}

// The order matters: the entry is raised last and so ends up above the gray cover, which would
// otherwise lie over it.
void LXStudyAskInputView::addGrowingTextView() {
    entryBar_->superview()->bringSubviewToFront(inputGrayBgView_);
    entryBar_->superview()->bringSubviewToFront(entryBar_);
}

void LXStudyAskInputView::showTextView() { open(true, "评论"); }

void LXStudyAskInputView::showTextViewWith(const QString& name) { open(false, "回复：" + name); }

// `isNewComment_` holds until send() reads it, so it has to be set each time the entry opens.
void LXStudyAskInputView::open(bool isNewComment, const QString& placeholder) {
    isNewComment_ = isNewComment;
    draft.next();
    textView_->setPlaceholder(placeholder);
    textView_->focus();
}

// In a view 667 high with a keyboard of 260, a text 40 high gives a bar of 40 + 2 * 5 = 50 with
// its top at 667 - 260 - 50 = 357. Unless the keyboard is writing into this field, the bar waits
// just below the screen and the cover is hidden.
void LXStudyAskInputView::placeEntry(double textHeight) {
    const auto& keyboard = ui::InputPanel::shared();
    const bool isOpen = keyboard.input() == textView_;
    const double height = textHeight + 2 * entryPadding;
    const double top = isOpen
                           ? entryBar_->superview()->height() - keyboard.frame().height() - height
                           : ui::screenHeight();
    entryBar_->setFrame(0, top, ui::screenWidth(), height);
    inputGrayBgView_->setHidden(!isOpen);
}

void LXStudyAskInputView::send() {
    const auto text = textView_->text();
    // A blank text returns before the field loses focus, so the entry stays open for more writing.
    if (platform::isBlank(text)) return ui::toast("提交内容不能为空!");
    textView_->unfocus();
    if (myDelegate) myDelegate->addCommentWith(text, isNewComment_);
}

void LXStudyAskInputView::updateCameraViewWith(const ui::Image& picture) {
    auto* button = strip_->cameraButton;
    button->setBackgroundImage(picture);
    button->setImage(picture.isNull() ? ui::Image::named("icon_threads_camera") : ui::Image());
}
