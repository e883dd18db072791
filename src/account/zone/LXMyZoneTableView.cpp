/*
 * Draws the profile menu and its header, in which the student's picture appears twice: sharp in
 * the avatar and blurred as the backdrop. updateMyzoneHeaderView fetches one address and gives it
 * to both, so they show the same picture. The backdrop is a child of the header and lies behind
 * its labels; didScroll resizes it while the header keeps its height. Taps in the header go out
 * through the table's two public callbacks.
 */
#include "account/zone/LXMyZoneTableView.h"

#include "account/AccountLook.h"
#include "api/client/UserDataCenter.h"

using namespace account;
using ui::rgb;

constexpr double headerHeight = 220;

class LXStretchView : public ui::ImageView {
public:
    // The members are created in the order they are declared, so the dark veil lies above the
    // hidden loader. The veil stretches with this view when the list is pulled.
    LXStretchView() : ImageView(QRectF(0, 0, ui::screenWidth(), headerHeight)) {
        setContentMode(ui::ContentMode::Fill);
        setClips(true);
        backView_->setStretch(ui::FlexibleWidth | ui::FlexibleHeight);
        original_->setAlpha(0);
        showBlurred({});
    }

    void updateBackImageView(const QString& url) {
        if (url.isEmpty()) showBlurred({});
        original_->setWebImage(url, {}, [this](const ui::Image& picture) {
            // A null picture is ignored here, so a failed load leaves the present backdrop in
            // place.
            if (!picture.isNull()) showBlurred(picture);
        });
    }

private:
    void showBlurred(const ui::Image& picture) {
        // The veil darkens a photo to keep the white text readable; the plain blue needs none.
        backView_->setHidden(picture.isNull());
        setImage(picture.isNull() ? ui::Image::solid(artwork::deepBlue)
                                  : picture.blurred(2, rgb(214, 214, 214, 0.36), 1.2));
    }

    ui::ImageView* original_ = add<ui::ImageView>(bounds()); // is loaded there, and never seen
    ui::View* backView_ = addFill(this, bounds(), rgb(0, 0, 0, 0.5));
};

class LXMyZoneHeaderView : public ui::View {
public:
    LXMyZoneHeaderView(std::function<void()> onSettings, const std::function<void()>& onProfile)
        : View({0, 0, ui::screenWidth(), headerHeight}) {
        // The avatar, the name and the school each get their own copy of the profile action. The
        // areas are stacked from the one above: 70 to 130, 143 to 167 and 179 to 192, within the
        // header's 220.
        const auto addTouchable = [&](const QRectF& frame) {
            auto* area = add<ui::Control>(frame);
            area->onTap = onProfile;
            return area;
        };
        auto* avatar = addTouchable({width() / 2 - 30, 70, 60, 60});
        headerImageView_ = addPortrait(avatar, avatar->bounds());
        headerImageView_->setBorder(2, Qt::white);
        headerImageView_->setImage(ui::Image::named("default_img"));

        auto* name = addTouchable({0, avatar->bottom() + 13, width(), 24});
        userNameLabel_ = addText(name, name->bounds(), {}, 22, Qt::white, ui::Alignment::Center);
        auto* school = addTouchable({0, name->bottom() + 12, width(), 13});
        schoolLabel_ = addText(school, school->bounds(), {}, 12, Qt::white, ui::Alignment::Center);

        auto* settings = add<ui::Button>(QRectF(0, 0, 30, 34));
        settings->setCenter({width() - 24, 42});
        settings->setImage(ui::Image::named("icon_user_setting"));
        settings->onTap = std::move(onSettings);
    }

    void updateUserInfoView(const QString& url) {
        const auto& user = UserDataCenter::defaultCenter();
        userNameLabel_->setText(user.uname);
        schoolLabel_->setText(user.schname + ", " + user.spename);
        headerImageView_->setWebImage(
            url, url.isEmpty() ? ui::Image::named("default_img") : headerImageView_->image());
    }

private:
    ui::ImageView* headerImageView_;
    ui::Label* userNameLabel_;
    ui::Label* schoolLabel_;
};

// The title is placed from the icon's right edge, so the icon has to be declared first in the
// class: 12 + 18 + 10 puts the text at 40.
LXMyZoneTableViewCell::LXMyZoneTableViewCell()
    : iconImageView_(content()->add<ui::ImageView>(QRectF(12, (Row::height - 17) / 2, 18, 17))),
      titleLabel_(addText(content(), {iconImageView_->right() + 10, 0, 200, Row::height}, {}, 15)) {
    setAccessory(Accessory::Arrow);
}

void LXMyZoneTableViewCell::cellForDic(const Row& row) {
    iconImageView_->setImage(ui::Image::named(row.image));
    titleLabel_->setText(row.title);
}

LXMyZoneTableView::LXMyZoneTableView(const QRectF& frame)
    : RowTable(frame, Style::Plain),
      stretchView_(new LXStretchView),
      headerView_(
          new LXMyZoneHeaderView([this] { call(onSettings); }, [this] { call(onProfile); })) {
    setSeparators(true, 0, artwork::pageGray);
    setSectionHeights(10, 0);
    // Index 0 puts the backdrop behind the avatar, labels and settings button.
    headerView_->insertSubview(stretchView_, 0);
    setHeaderView(headerView_);
    updateMyzoneHeaderView();
}

void LXMyZoneTableView::updateMyzoneHeaderView() {
    const auto url = renewAvatarUrl();
    headerView_->updateUserInfoView(url);
    stretchView_->updateBackImageView(url);
}

void LXMyZoneTableView::didScroll(TableView&) {
    // Zero at rest and when scrolled up, negative when pulled down. With an inset of 64 and an
    // offset of -104, top is -40 and the height 260, so the lower edge stays at 220 while the
    // picture grows upwards.
    const double top = std::min(shownOffset().y() + insets().top(), 0.0);
    stretchView_->setFrame(0, top, width(), headerHeight - top);
}
