/*
 * Makes a placeholder screen for a name. The name picks the title from a fixed table and is what
 * name() gives back, so screens of this one class can still be told apart. The tips are put up
 * when the view is laid out.
 */
#include "app/routes/Screens.h"

#include <QHash>

namespace screens {
namespace {

/// The titles of the screens that are still to come.
QString titleOf(const QString& name) {
    // Built once, on the first call. A name that isn't listed gives a null title, not an error.
    static const QHash<QString, QString> titles{
        {"LXExerciseViewController", "练习"},
        {"LXMyZoneViewController", "我的"},
        {"LXShoppingCartViewController", "购物车"},
        {"LXOrderListViewController", "我的订单"},
        {"LXCouponListViewController", "优惠券"},
        {"LXBookCacheViewController", "课程缓存"},
        {"LXOrderDetailViewController", "订单详情"},
        {"LXVideoStudyViewController", "视频学习"},
        {"LXVideoLiveDetaiViewController", "直播课"},
        {"LXVideoLiveViewController", "直播指导"},
        {"LXExerciseListViewController", "练习"},
        {"LXPracticeViewController", "智能练习"},
        {"LXSheetExamListViewController", "章节练习"},
        {"LXEnglishExamListViewController", "专项练习"},
        {"LXExerciseRecordListViewController", "练习记录"},
        {"LXCompleteInfoViewController", "完善资料"},
        {"LXResetPwdCodeViewController", "修改密码"},
        {"LXRegisterViewController", "注册"},
        {"LXThirdLoginViewController", "登录"},
    };
    return titles.value(name);
}

class NotBegunScreen : public LXViewController {
public:
    // The title is looked up from name_, because the parameter has already been moved from.
    explicit NotBegunScreen(QString name) : name_(std::move(name)) { setTitle(titleOf(name_)); }

    QString name() const override { return name_; }
    void viewDidLayout() override { showTipsWithText("暂未开始", "", {}, view()); }

private:
    QString name_;
};

} // namespace

Ref notBegun(const QString& name) { return std::make_shared<NotBegunScreen>(name); }

} // namespace screens
