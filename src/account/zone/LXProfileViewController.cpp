#include "account/zone/LXProfileViewController.h"

#include "account/AccountLook.h"
#include "account/signin/LXBindPhoneViewController.h"
#include "account/target/LXSchoolSelectViewController.h"
#include "account/target/LXSchoolsView.h"
#include "account/target/LXSelectCourseViewController.h"
#include "api/account/LXLocationCommand.h"
#include "api/account/LXUploadAvatarCommand.h"
#include "api/account/LXUserDataCommand.h"
#include "app/Failure.h"
#include "app/Waiting.h"
#include "app/routes/AccountRoutes.h"
#include "platform/core/Notifications.h"
#include "platform/core/Text.h"

using namespace account;
using platform::isBlank;

static UserDataCenter& user() { return UserDataCenter::defaultCenter(); }

namespace {

/// What a student has changed, until the service has answered all of it. She may leave the page
/// meanwhile, and come back.
struct Changes {
    QVariantMap fields;
    int underWay = 0; // requests with them
};
std::map<QString, Changes> changesOf; // by uid
constexpr auto changesAnsweredNotify = "ProfileChangesAnsweredNotify";

} // namespace

class LXProfileTableViewCell : public ui::TableCell {
public:
    struct Row {
        QString title;
        QString info;
        std::function<void()> open;
        QColor infoColor = artwork::blue;
        std::optional<QString> avaster{}; // the picture's address
        double height = 48;
    };

    LXProfileTableViewCell() {
        setHighlightColor(Qt::transparent);
        avasterImageView_->setBackgroundColor(artwork::pageGray);
    }

    void cellForDic(const Row& row) {
        setAccessory(row.open ? Accessory::Arrow : Accessory::None);
        titleLabel_->setText(row.title);
        infoLabel_->setText(row.info);
        infoLabel_->setTextColor(row.infoColor);
        avasterImageView_->setHidden(!row.avaster);
        if (row.avaster) avasterImageView_->setWebImage(*row.avaster);
    }

    void layoutSubviews() override {
        TableCell::layoutSubviews();
        titleLabel_->setFrame(20, 0, 65, height());
        const double left = titleLabel_->right() + 10;
        const double right = std::min(content()->width() - 5, width() - plain::margin);
        infoLabel_->setFrame(left, 0, right - left, height());
        avasterImageView_->setFrame(infoLabel_->right() - 40, height() / 2 - 20, 40, 40);
    }

private:
    ui::Label* titleLabel_ = addText(content(), {}, {}, 14);
    ui::Label* infoLabel_ = addText(content(), {}, {}, 14, artwork::blue, ui::Alignment::Right);
    ui::ImageView* avasterImageView_ = addPortrait(content(), {0, 0, 40, 40});
};

class RegionPicker : public LXPickerView {
public:
    RegionPicker(LXProfileViewController* screen, const UserDataCenter& me)
        : LXPickerView(Region, screen), picked_{me.proid, me.cityid} {
        load();
    }

private:
    void load() {
        LXLocationCommand().getLocations(Loading(content_, [this](auto& output) {
            QList<LXPickerRow> rows;
            for (const auto& province : output.proviceArray.value_or(QList<LXProviceData>())) {
                rows.append({province.name, province.proviceID});
                for (const auto& city : province.citysArray)
                    rows.last().citysArray.append({city.name, city.cityID});
            }
            setDataArray(rows, picked_);
        }));
    }

    QStringList picked_;
    Content content_{wheels(), [this] { load(); }};
};

void LXProfileViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("个人资料");
    profileTableView_ = addFilling<LXProfileTableView>(view());
    profileTableView_->setSectionHeights(10, 0);
    platform::observe(this, userUpdatedNotify, [this] { constructData(); });
    platform::observe(this, uploadAvatarNotify, [this] { constructData(); });
    platform::observe(this, changesAnsweredNotify, [this] { constructData(); });
}

void LXProfileViewController::viewWillAppear(bool animated) {
    LXViewController::viewWillAppear(animated);
    constructData();
}

void LXProfileViewController::constructData() {
    auto me = user();
    fillParameters(me, changesOf[me.uid].fields);
    const bool hasPhone = !isBlank(me.phone);
    profileTableView_->setRows({
        {{.title = "头像",
          .info = {},
          .open = [this] { pickAvatar(); },
          .avaster = renewAvatarUrl(),
          .height = 60},
         {"所在地区", me.subcity, [=, this] { view()->add<RegionPicker>(this, me); }},
         {"本科院校", me.preschname, [=, this] { pickSchool(me.preschid); }}},
        {{"考研年份", isBlank(me.year) ? "" : me.year + "年",
          [=, this] { showYearPicker(view(), this, me.year); }},
         {"报考专业", me.spename, [=, this] { pickMajor(me.speid); }},
         {"报考院校", me.schnames, [=, this] { editTargetSchools(me); }}},
        {{"手机号", hasPhone ? me.phone : "未绑定",
          hasPhone ? std::function<void()>() : [this] { bindPhone(false); }, artwork::noteGray},
         {"修改密码", {}, [this] { changePassword(); }}},
    });
}

void LXProfileViewController::pickAvatar() {
    LXImagePickerManager::defaultManager().setMyViewController(this);
    LXImagePickerManager::defaultManager().showInView();
}

void LXProfileViewController::selectWithImage(const ui::Image& image) {
    const auto uploaded = [](auto* output, bool failed) {
        if (failed) toastFailure(output);
        platform::notify(uploadAvatarNotify);
    };
    LXUploadAvatarCommand().startPostUploadAvatarWith(image.jpeg(1),
                                                      {forStudent(uploaded), busy(this)});
}

void LXProfileViewController::selectPickerWith(const LXPickerRow* province, const LXPickerRow* city,
                                               const QString& year) {
    if (!province) return sendChangeUserInfoRequestWith({.year = year});
    sendChangeUserInfoRequestWith(
        {.proid = province->id, .cityid = city ? city->id : ""},
        {{"subcity", city ? province->name + ' ' + city->name : province->name}});
}

void LXProfileViewController::pickSchool(const QString& ticked) {
    const auto picked = [this](const Choice& school) {
        popToSelf();
        sendChangeUserInfoRequestWith({.preschid = school.id}, {{"preschname", school.name}});
    };
    pushView(std::make_shared<LXSchoolSelectViewController>(true, QStringList(ticked),
                                                            weakly(this, picked)));
}

void LXProfileViewController::pickMajor(const QString& ticked) {
    const auto picked = [this](const Choice& major) {
        popToSelf();
        sendChangeUserInfoRequestWith({.speid = major.id}, {{"spename", major.name}});
    };
    pushView(
        std::make_shared<LXSelectCourseViewController>(QStringList(ticked), weakly(this, picked)));
}

void LXProfileViewController::editTargetSchools(const UserDataCenter& me) {
    const auto finish = [this](const QList<Choice>& schools) {
        if (schools.isEmpty()) return ui::toast("请选择报考学校");
        // The first school also goes by itself: the fourth tab shows it, and LXSchoolsView reads it
        // when `schids` is shorter than three characters.
        sendChangeUserInfoRequestWith({.schids = listOf(schools, &Choice::id).join(',')},
                                      {{"schnames", listOf(schools, &Choice::name).join(',')},
                                       {"schid", schools[0].id},
                                       {"schname", schools[0].name}});
    };
    view()->add<LXSchoolsView>(view()->bounds(), this, me, finish);
}

void LXProfileViewController::bindPhone(bool forPassword) {
    using Bind = LXBindPhoneViewController;
    const auto updateUserInfo = [] { LXUserDataCommand().getMyInfo([](auto*, bool) {}); };
    pushView(
        std::make_shared<Bind>(forPassword ? Bind::BindForPassword : Bind::Bind, updateUserInfo));
}

void LXProfileViewController::changePassword() {
    if (isBlank(user().phone)) bindPhone(true);
    else pushView(screens::make(routes::ResetPassword{}));
}

/// What the service has accepted is stored also when the student has left meanwhile.
void LXProfileViewController::sendChangeUserInfoRequestWith(
    const LXChangeUserDataCommand_input& fields, const QVariantMap& names) {
    auto change = toDictionary(fields);
    change.insert(names);
    const auto answered = [change](auto* output, bool failed) {
        if (failed) toastFailure(output);
        else user().updateUserDataToFileWith(change);
    };
    const auto ended = [uid = user().uid] {
        if (--changesOf[uid].underWay > 0) return;
        changesOf.erase(uid);
        platform::notify(changesAnsweredNotify);
    };
    LXChangeUserDataCommand().requestWithUserInfo(fields, {forStudent(answered), ended});
    auto& changes = changesOf[user().uid];
    ++changes.underWay;
    changes.fields.insert(change);
    constructData();
}
