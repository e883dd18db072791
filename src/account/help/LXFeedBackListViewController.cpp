/*
 * Lists feedback with its date and, where there is one, the reply, loading it page by page.
 * viewDidLoad() ties the table, the command and a measuring step together in dataArray_. The
 * measuring step lays out each entry in a spare cell and stores the height beside it; cellForRow()
 * repeats that layout in the cell on screen. Both go through updateWithObject(), so a change of
 * layout there reaches the heights too.
 */
#include "account/help/LXFeedBackListViewController.h"

#include "account/AccountLook.h"
#include "api/client/LXSettings.h"

namespace {

class FeedbackCell : public ui::TableCell {
public:
    FeedbackCell() {
        // Zero lifts the limit on lines, so long texts wrap and heightForWidth() counts them in
        // full.
        for (auto* label : {contentLabel_, replyLabel_}) label->setLines(0);
    }

    /// Returns the row's height, so that what is measured is what is drawn.
    double updateWithObject(const LXFeedListData& feedback) {
        // The parts are placed from top to bottom, as each takes its position from the bottom of
        // the one before.
        showText(contentLabel_, feedback.content, 15);
        ctimeLabel_->setText(LXIntToDate(feedback.ctime.toLongLong(), "yyyy-MM-dd"));
        ctimeLabel_->setFrame(10, contentLabel_->bottom(), contentLabel_->width(), 30);

        const bool hasReply = !feedback.reply.isEmpty();
        // Cells are reused, so both have to be shown again as well as hidden.
        replyImageView_->setHidden(!hasReply);
        replyLabel_->setHidden(!hasReply);
        // The 50 are 15 above the text, 30 for the date and 5 below. With a reply it is 15, 30 and
        // 10: a text of 40 and a reply of 20 make 115.
        if (!hasReply) return contentLabel_->height() + 50;
        replyImageView_->setOrigin({10, ctimeLabel_->bottom() + 1});
        showText(replyLabel_, feedback.reply, ctimeLabel_->bottom(), replyImageView_->width() + 6);
        return contentLabel_->height() + replyLabel_->height() + 55;
    }

private:
    static void showText(ui::Label* label, const QString& text, double top, double indent = 0) {
        ui::StyledText styled({}, label->font(), label->textColor());
        // An empty box at the head of the text keeps the first line clear of the badge, while
        // further lines start at the left edge. With a badge of 42 it is 48 wide.
        if (indent > 0) styled.appendBox({indent, 1});
        styled.append(text, {.kerning = 0.1});
        styled.lineSpacing = 2;
        label->setStyledText(styled);
        const double width = ui::screenWidth() - 20;
        label->setFrame(10, top, width, label->heightForWidth(width));
    }

    ui::Label* contentLabel_ = plain::addText(content(), {}, {}, 14, ui::rgb(115, 115, 115));
    ui::Label* ctimeLabel_ =
        plain::addText(content(), {}, {}, 14, ui::rgb(174, 174, 174), ui::Alignment::Right);
    ui::Label* replyLabel_ = plain::addText(content(), {}, {}, 14, ui::rgb(128, 128, 128));
    ui::View* replyImageView_ =
        content()->add<ui::ImageView>(ui::Image::named("icon_feedback_reply_iden"));
};

} // namespace

void LXFeedBackListViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("反馈列表");
    auto* table = plain::addFilling<LXRefreshTableView>(view());
    table->setSeparators(true, 0, ui::rgb(215, 215, 215));
    const auto measure = [](const LXFeedBackCommand_output& output) {
        // One cell measures the whole batch and never enters the table, as each call sets the
        // texts and frames anew.
        FeedbackCell cell;
        QList<Entry> entries;
        for (const auto& feedback : output.list)
            entries.append({feedback, cell.updateWithObject(feedback)});
        return entries;
    };
    dataArray_.emplace(
        table, feedBackCommand_.input.psize,
        [this](bool refresh, auto done) {
            feedBackCommand_.getFeedBackListWithRefresh(refresh, done);
        },
        measure);
    // The table gets its source only now, because cellForRow() reads dataArray_ without checking
    // that it is there.
    table->setDataSource(this);
    table->setDelegate(this);
}

ui::TableCell* LXFeedBackListViewController::cellForRow(ui::TableView& table, ui::IndexPath path) {
    auto* cell = table.dequeue<FeedbackCell>("FeedbackListCell");
    cell->updateWithObject(dataArray_->rows[path.row]);
    return cell;
}
