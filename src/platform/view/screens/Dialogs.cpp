/*
 * Shows alerts and action sheets one at a time above everything else. Each show() puts an entry
 * with a recipe for its dialog into the Queue, and Queue::update decides which entry is on the
 * screen. A tapped button goes through Dialog::answer to close, which starts the farewell
 * animation and tells the queue, so the next dialog can come before the last has faded. A dialog
 * taken away because its screen is covered gives no answer; its entry stays and makes a new one
 * later.
 */
#include "platform/view/screens/Dialogs.h"

#include <algorithm>
#include <list>

#include "platform/view/base/Animation.h"
#include "platform/view/base/Gesture.h"
#include "platform/view/base/Window.h"
#include "platform/view/controls/Button.h"
#include "platform/view/screens/Covering.h"
#include "platform/view/scroll/ScrollView.h"
#include "platform/view/text/InputPanel.h"
#include "platform/view/text/Label.h"

namespace ui {
namespace {

const QColor blue = rgb(52, 149, 232);
const QColor cardColor = rgb(252, 252, 253);
const QColor lineColor = rgb(224, 224, 228);
constexpr double cardRadius = 13;
constexpr double alertWidth = 270;
constexpr double alertMargin = 20; // around its text
constexpr double buttonHeight = 46;
constexpr double choiceHeight = 54;
constexpr double sheetMargin = 8;
constexpr double widestSheet = 420;

/// Darkens the screen below a card and answers once.
class Dialog : public View {
public:
    explicit Dialog(std::function<void(int)> answer) : answer_(std::move(answer)) {
        setBackgroundColor(rgb(0, 0, 0, 0.4));
        setStretch(FlexibleWidth | FlexibleHeight);
    }

    // Called once the dialog has its frame and is laid out, so positions may be read here.
    virtual void appear() = 0;
    // Has to remove the view from its parent when the animation is over.
    virtual void disappear() = 0;
    void answer(int index);
    void close();

    void touchBegan(const Touch&) override {}
    void touchMoved(const Touch&) override {}
    void touchEnded(const Touch&) override {}
    void touchCancelled() override {}

protected:
    View* addCard(View* parent) {
        auto* card = parent->add<View>();
        card->setBackgroundColor(cardColor);
        card->setCornerRadius(cardRadius);
        return card;
    }
    Button* addButton(View* card, const QString& title, const QFont& font, int index) {
        auto* button = card->add<Button>(QRectF(), title, font, blue);
        // The button lies inside this dialog, so the bare `this` holds as long as the button does.
        button->onTap = [this, index] { answer(index); };
        return button;
    }
    View* addLine(View* card) {
        auto* line = card->add<View>();
        line->setBackgroundColor(lineColor);
        return line;
    }

private:
    std::function<void(int)> answer_;
};

/// One dialog at a time; the others wait in the order in which they were asked for. One whose
/// screen is covered is taken away, and waits for the screen to be back.
class Queue : public platform::Living {
public:
    static Queue& shared() {
        static auto* queue = new Queue;
        return *queue;
    }

    void add(const platform::Living* owner, const std::function<Dialog*()>& make) {
        // The owner is a bare pointer; its life tells whether it still exists, and is checked
        // before a waiting dialog is made.
        Entry entry{owner, owner->life(), make};
        if (const Screen* screen = screenOf(owner))
            entry.isSeen = weakly(screen, [screen] { return screen->isShown(); });
        entries_.push_back(std::move(entry));
        update();
    }
    void ended(const Dialog* dialog) {
        // Has to go before update(), which would otherwise take this dialog for one still shown
        // and stop there.
        entries_.remove_if([dialog](const Entry& entry) { return entry.dialog == dialog; });
        update();
    }

private:
    struct Entry {
        const platform::Living* owner;
        platform::Life life;
        // May be called more than once: each time the dialog comes back after its screen was
        // covered.
        std::function<Dialog*()> make;
        // An owner that is in no screen can't be covered, so its dialog counts as seen.
        std::function<bool()> isSeen = [] { return true; };
        Dialog* dialog = nullptr; // while it is shown
    };

    Queue() {
        coveringChanged().connect(this, [this] { update(); });
    }

    // Can be called at any time, and changes nothing while the shown dialog is still to be seen.
    void update() {
        // Waiting entries whose owner has ended are dropped. A shown one is left alone here, as it
        // is closed through atEnd.
        entries_.remove_if(
            [](const Entry& entry) { return !entry.dialog && entry.life.expired(); });
        const auto shown = std::ranges::find_if(entries_, [](auto& entry) { return entry.dialog; });
        if (shown != entries_.end()) {
            if (shown->isSeen()) return;
            // The entry keeps its place in the order and counts as waiting again.
            std::exchange(shown->dialog, nullptr)->removeFromSuperview();
        }
        // The first that can be seen, not simply the first: if A waits behind a covered screen, B
        // is shown. When A's screen is back, B still stays until it is closed.
        const auto next =
            std::ranges::find_if(entries_, [](auto& entry) { return entry.isSeen(); });
        if (next != entries_.end()) show(*next);
    }
    void show(Entry& entry) {
        // Noted in the entry before the dialog appears, so that an update() on the way finds it
        // shown and doesn't make a second one.
        Dialog* dialog = entry.dialog = entry.make();
        // When the owner ends, its dialog closes without an answer.
        entry.owner->atEnd(dialog, [dialog] { dialog->close(); });
        View* layer = Window::shared().layer(Window::Layer::Dialogs);
        layer->addSubview(dialog);
        dialog->setFrame(layer->bounds());
        // The sheet reads its final position in appear(), so the layout can't wait for the next
        // frame.
        dialog->layoutIfNeeded();
        dialog->appear();
        InputPanel::shared().dismiss(); // what is typed now isn't meant for the screen below
    }

    // In a list an entry stays where it is when others come or go, which show() relies on while it
    // holds a reference.
    std::list<Entry> entries_;
};

void Dialog::answer(int index) {
    // Emptied first, so a second tap during the farewell finds nothing to call.
    const auto answer = std::exchange(answer_, {});
    // Closed before the answer is given, so that whoever asked can show another dialog from within
    // it.
    close();
    if (answer) answer(index);
}

void Dialog::close() {
    // Being touchable also marks a dialog as open. A second call, such as from an owner that ends
    // during the animation, stops here.
    if (!isTouchable()) return;
    setTouchable(false);
    disappear();
    Queue::shared().ended(this);
}

// Alert

class AlertDialog : public Dialog {
public:
    explicit AlertDialog(const Alert& alert)
        : Dialog(alert.onButton),
          card_(addCard(this)),
          title_(addText(card_, alert.title, boldSystemFont(17), rgb(34, 34, 34))),
          scroll_(card_->add<ScrollView>()),
          message_(addText(scroll_, alert.message, systemFont(14), rgb(85, 85, 85))) {
        // There is at least one button, which the layout needs for the lower edge of the card. The
        // added one answers with 0.
        const QStringList titles = alert.buttons.isEmpty() ? QStringList("确定") : alert.buttons;
        for (int i = 0; i < titles.size(); ++i) {
            // The last button is what most will want.
            const bool isLast = i + 1 == titles.size();
            // One line for each button, so both lists share their index.
            lines_.push_back(addLine(card_));
            buttons_.push_back(
                addButton(card_, titles[i], isLast ? boldSystemFont(17) : systemFont(17), i));
        }
    }

    void appear() override {
        // The starting state must be set at once, or there would be nothing to animate from.
        withoutAnimation([this] {
            setAlpha(0);
            card_->setZoom(1.12);
        });
        animate(0.22, [this] {
            setAlpha(1);
            card_->setZoom(1);
        });
    }
    void disappear() override {
        animate(
            this, 0.18, [this] { setAlpha(0); }, [this] { removeFromSuperview(); });
    }

    void layoutSubviews() override {
        const double width = alertWidth - 2 * alertMargin;
        double y = alertMargin;
        if (!title_->text().isEmpty()) {
            title_->setFrame(alertMargin, y, width, title_->heightForWidth(width));
            y = title_->bottom() + 8;
        }
        // Two buttons share a row only if each title is narrower than 270 / 2 - 16 = 119;
        // otherwise they are stacked.
        const bool isRow =
            buttons_.size() == 2 && std::ranges::all_of(buttons_, [](Button* button) {
                return button->sizeThatFits({}).width() < alertWidth / 2 - 16;
            });
        // What the card needs under the message: 20 + 46 = 66 for a row, 20 + 3 * 46 = 158 for
        // three stacked buttons.
        const double below = alertMargin + buttonHeight * (isRow ? 1 : double(buttons_.size()));
        const double height = message_->heightForWidth(width);
        message_->setFrame(0, 0, width, height);
        // A long message is cut so that the card keeps a margin of 20 above and below, and
        // scrolls. In a view 568 high, without a title and with one row of buttons, 568 - 40 - 20
        // - 66 = 442 are left for it.
        scroll_->setFrame(alertMargin, y, width,
                          std::min(height, bounds().height() - 2 * alertMargin - y - below));
        scroll_->setContentSize({width, height});
        y = scroll_->bottom() + alertMargin;

        for (size_t i = 0; i < buttons_.size(); ++i) {
            if (isRow) {
                buttons_[i]->setFrame(alertWidth / 2 * double(i), y, alertWidth / 2, buttonHeight);
            } else {
                buttons_[i]->setFrame(0, y + buttonHeight * double(i), alertWidth, buttonHeight);
            }
            lines_[i]->setFrame(0, buttons_[i]->y(), alertWidth, 0.5);
        }
        // The first line already runs across both buttons, so the second is stood upright between
        // them.
        if (isRow) lines_[1]->setFrame(alertWidth / 2, y, 0.5, buttonHeight);
        card_->setSize({alertWidth, buttons_.back()->bottom()});
        card_->setCenter(bounds().center());
        card_->setOrigin(card_->origin().toPoint()); // on whole points its lines end where it does
    }

private:
    static Label* addText(View* parent, const QString& text, const QFont& font,
                          const QColor& color) {
        StyledText styled(text, font, color);
        styled.alignment = Alignment::Center;
        styled.lineSpacing = 3;
        auto* label = parent->add<Label>();
        label->setLines(0);
        label->setStyledText(styled);
        return label;
    }

    View* card_;
    Label* title_;
    ScrollView* scroll_;
    Label* message_;
    std::vector<Button*> buttons_;
    std::vector<View*> lines_; // above each button
};

// Action sheet

class SheetDialog : public Dialog {
public:
    explicit SheetDialog(const ActionSheet& sheet)
        : Dialog(sheet.onChoice),
          sheet_(add<View>()),
          choices_(addCard(sheet_)),
          cancel_(addButton(addCard(sheet_), "取消", boldSystemFont(18), -1)) {
        for (int i = 0; i < sheet.choices.size(); ++i) {
            lines_.push_back(addLine(choices_));
            buttons_.push_back(addButton(choices_, sheet.choices[i], systemFont(18), i));
        }
        // A tap on the dialog itself counts as cancelling.
        addGesture<TapGesture>([this] { answer(-1); });
    }

    void appear() override {
        // The place given by the layout is noted before the sheet is moved below the lower edge,
        // from where it slides back.
        const double y = sheet_->y();
        withoutAnimation([this] {
            setAlpha(0);
            sheet_->setY(bounds().height());
        });
        animate(0.28, [this, y] {
            setAlpha(1);
            sheet_->setY(y);
        });
    }
    void disappear() override {
        animate(
            this, 0.22,
            [this] {
                setAlpha(0);
                sheet_->setY(bounds().height());
            },
            [this] { removeFromSuperview(); });
    }

    void layoutSubviews() override {
        // A view 375 wide gives 359, one of 800 gives 420 - 16 = 404.
        const double width = std::min(bounds().width(), widestSheet) - 2 * sheetMargin;
        double y = 0;
        for (size_t i = 0; i < buttons_.size(); ++i) {
            buttons_[i]->setFrame(0, y, width, choiceHeight);
            // The topmost line gets no height, as there is nothing above the first choice to part
            // it from.
            lines_[i]->setFrame(0, y, width, y > 0 ? 0.5 : 0);
            y = buttons_[i]->bottom();
        }
        choices_->setFrame(0, 0, width, y);
        // The superview is the card around the button. It is placed in the sheet, and the button
        // then fills it from 0.
        cancel_->superview()->setFrame(0, y + sheetMargin, width, choiceHeight);
        cancel_->setFrame(0, 0, width, choiceHeight);
        // Counts the gap above the cancel card and the one below it: three choices make 162 + 16 +
        // 54 = 232.
        const double height = y + 2 * sheetMargin + choiceHeight;
        sheet_->setFrame((bounds().width() - width) / 2, bounds().height() - height, width, height);
    }

private:
    View* sheet_;
    View* choices_;
    Button* cancel_;
    std::vector<Button*> buttons_;
    std::vector<View*> lines_; // above each choice
};

} // namespace

void show(const platform::Living* owner, const Alert& alert) {
    // Captures a copy, because the dialog may be made long after this call has returned.
    Queue::shared().add(owner, [alert] { return new AlertDialog(alert); });
}

void show(const platform::Living* owner, const ActionSheet& sheet) {
    Queue::shared().add(owner, [sheet] { return new SheetDialog(sheet); });
}

} // namespace ui
