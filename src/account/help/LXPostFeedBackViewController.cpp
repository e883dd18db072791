/*
 * Lets the student write a message and leave a contact, then posts both. viewDidLoad creates the
 * controls, and updateContract stacks the lower ones beneath the message box, once with a hint
 * from the settings and again when load() gets a text from the service. Both inputs are tied to
 * draft_, and sendMessage posts what the draft holds. A successful answer closes the screen, a
 * failed one leaves it open.
 */
#include "account/help/LXPostFeedBackViewController.h"

#include "api/account/LXPostFeedBackCommand.h"
#include "api/client/DeviceIdentity.h"
#include "api/misc/LXTextCommand.h"
#include "app/Waiting.h"
#include "platform/core/Device.h"
#include "platform/core/Settings.h"
#include "platform/view/screens/Dialogs.h"
#include "platform/view/text/InputPanel.h"

using namespace account;

namespace {

constexpr int longestContact = 50;
const QColor hintColor(128, 128, 128);

// The width between margins of 10 on both sides; 375 gives 355.
double room() { return ui::screenWidth() - 20; }

} // namespace

void LXPostFeedBackViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("意见反馈");
    const auto device = QString("设备:iPhone 系统:%1 客户端版本:%2")
                            .arg(platform::Device::current().systemVersion, applicationVersion());
    addText(view(), {10, 6, room(), 18}, device, 12, hintColor, ui::Alignment::Center);
    addMessageBox();
    // Created without frame or text, as updateContract supplies both. Zero lines lets a long hint
    // wrap.
    contactLabel_ = addText(view(), {}, {}, 12, hintColor);
    contactLabel_->setLines(0);
    addContactField();
    sendBtn_ = addMainButton(view(), 0, "提交反馈", [this] { sendMessage(); });
    // Needs the message box, label, contact field and button to exist already, because it places
    // the last three below the first.
    updateContract("可加入用户反馈QQ群:" + platform::setting("feedbackGroup"));
    messageView_->focus();
}

void LXPostFeedBackViewController::load() {
    LXTextCommand().getTextWithPosition("1", weakly(this, [this](auto* output, bool) {
                                            // Without an output the hint becomes empty, and the
                                            // controls below move up accordingly.
                                            updateContract(output ? output->text : QString());
                                        }));
}

void LXPostFeedBackViewController::addMessageBox() {
    messageView_ = view()->add<ui::TextArea>(QRectF(10, 26, room(), 60));
    messageView_->setBackgroundColor(Qt::white);
    messageView_->setCornerRadius(3);
    messageView_->setReturnKey(ui::ReturnKey::Next);
    // Ties the box to the draft's content, which is where sendMessage takes the message from.
    draft_.keep(&Writing::content, messageView_);
    messageView_->onReturn = [this] {
        contactName_->focus();
        return true;
    };
}

void LXPostFeedBackViewController::addContactField() {
    contactName_ = view()->add<ui::TextField>(QRectF(10, 0, room(), 38), "QQ/邮箱/手机号(必填)");
    contactName_->setBackgroundColor(Qt::white);
    contactName_->setBorder(0.5, ui::rgb(180, 180, 180));
    contactName_->setCornerRadius(3);
    contactName_->setLeftInset(5);
    contactName_->setReturnKey(ui::ReturnKey::Done);
    draft_.keep(&Writing::contact, contactName_);
    contactName_->shouldChange = [](int start, int, const QString& replacement) {
        return start < longestContact || replacement.isEmpty();
    };
    contactName_->onReturn = [this] {
        contactName_->unfocus();
        return true;
    };
}

// Places label, contact field and button one under another. The message box ends at 26 + 60 = 86,
// so the label starts at 91; if it is 15 high, the field goes to 111 and, being 38 high, puts the
// button at 159.
void LXPostFeedBackViewController::updateContract(const QString& hint) {
    contactLabel_->setText(hint);
    // The text must be set before this, since the height is measured from it.
    contactLabel_->setFrame(10, messageView_->bottom() + 5, room(),
                            contactLabel_->heightForWidth(room()));
    contactName_->setY(contactLabel_->bottom() + 5);
    sendBtn_->setY(contactName_->bottom() + 10);
}

void LXPostFeedBackViewController::sendMessage() {
    ui::InputPanel::shared().dismiss();
    if (messageView_->text().isEmpty()) return askFor("你还什么都没有写", messageView_);
    if (contactName_->text().isEmpty()) return askFor("请填写联系方式", contactName_);
    // Leaving is the one part of the answer that touches this screen, so it alone goes through
    // weakly; the toast needs no screen.
    auto leave = weakly(this, [this] { popViewWithoutAnimation(); });
    const auto answered = [leave](auto*, bool failed) mutable {
        ui::toast(failed ? "发送失败" : "发送成功");
        if (!failed) leave();
    };
    LXPostFeedBackCommand().PostFeedBackCommandWith(
        {.content = draft_->content, .contact = draft_->contact},
        draft_.sending({answered, busy(this)}));
}

// The input gets the focus when the alert is answered, not while it is still up.
void LXPostFeedBackViewController::askFor(const QString& message, ui::TextInput* input) {
    ui::show(this, ui::Alert{"提示", message, {"确定"}, 0, [input](int) { input->focus(); }});
}
