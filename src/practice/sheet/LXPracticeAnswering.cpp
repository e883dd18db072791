#include "api/client/LXSettings.h"
#include "api/client/UserDataCenter.h"
#include "api/practice/LXPracticePauseCommand.h"
#include "api/practice/LXSubmitPracticeCommand.h"
#include "app/Failure.h"
#include "app/Waiting.h"
#include "platform/core/Device.h"
#include "platform/core/Text.h"
#include "platform/view/base/TouchDispatcher.h"
#include "platform/view/base/Window.h"
#include "practice/sheet/LXPracticeReportViewController.h"
#include "practice/sheet/LXPracticeViewController.h"
#include "ui/LXAlertView.h"

using namespace practice;
using namespace std::chrono_literals;

/// Tells the other screens on which one a sheet is answered from here on.
static constexpr platform::Notification<const LXPracticeViewController*> begunNotify{
    "PracticeBegunNotify"};

void LXPracticeViewController::showCover() {
    lastDeed_ = platform::Clock::now();
    platform::observe(this, begunNotify, [this](const auto* other) { begunIn(*other); });
    platform::observe(this, submittedNotify, [this](const QString& sheetID) {
        if (sheetID != sheet_->header().sheetID) return;
        if (sheet_->hasRunOut()) ui::toast("考试时间到，已自动交卷");
        showReport();
    });
    const auto& header = sheet_->header();
    SavedSheet saved(UserDataCenter::defaultCenter().uid, header.sheetID);
    const bool isUnfinished = saved.restore(*sheet_);

    auto* cover = addFilling<Form>(view());
    auto* head = cover->addRow(170);
    const double room = head->width() - 2 * margin;
    auto* name = addText(head, {margin, 36, room, 64}, header.title, 20, artwork::ink,
                         ui::Alignment::Center);
    name->setLines(2);
    auto extent = QString("共%1个题").arg(sheet_->questionCount());
    if (platform::intValue(header.timers) > 0)
        extent += QString("，参考用时：%1分钟").arg(header.timers);
    addText(head, {margin, 108, room, 22}, extent, 14, artwork::darkGray, ui::Alignment::Center);
    if (!platform::isBlank(header.intro)) cover->addLines({header.intro});
    if (header.utotal > 0) {
        cover->addGap();
        cover->addValue("做题人数", QString::number(header.utotal));
        cover->addValue("正答率", header.rpercent);
    }
    cover->addBlank(24);
    cover->addButton(isUnfinished ? "继续做题" : "开始做题", true, [=, this] {
        cover->removeFromSuperview();
        platform::notify(begunNotify, this);
        saved_ = saved;
        const bool goesOn = saved_->restore(*sheet_);
        clock_ = new ui::Label({0, 0, 100, 44}, {}, ui::systemFont(17), artwork::ink,
                               ui::Alignment::Center);
        setTitleView(clock_);
        showPages(sheet_->firstOpenPage());
        if (goesOn) tellService(false);
        auto& lifecycle = platform::Lifecycle::shared();
        lifecycle.didEnterBackground.connect(this, [this] { goAway(); });
        lifecycle.didBecomeActive.connect(this, [this] { goOn(); });
        lifecycle.willTerminate.connect(this, [this] { save(); });
        runClock();
    });
}

/// A link may open a sheet that is open already. The older screen knows nothing of the newer picks
/// and would save its own over them, so it leaves.
void LXPracticeViewController::begunIn(const LXPracticeViewController& other) {
    if (&other != this && other.sheet_->header().sheetID == sheet_->header().sheetID) popView();
}

void LXPracticeViewController::runClock() {
    // A paper that waits for the network stays handed in, unless she changes it.
    if (isHandedIn()) Outbox::ofStudent().hold(sheet_->header().sheetID, life());
    else takeBack();
    sheet_->run();
    tick_.every(250ms, [this] { tick(); }); // so that the seconds change evenly after a pause
    tick();
}

/// From here on the sheet is unfinished, also for the service if the program is killed.
void LXPracticeViewController::takeBack() {
    LXPracticePauseCommand().pauseAfter(life(), sheet_->header().sheetID);
}

void LXPracticeViewController::stopClock() {
    sheet_->stop();
    tick_.stop();
    save();
}

void LXPracticeViewController::tick() {
    clock_->setText(formatSecondsToString(sheet_->secondsShown()));
    if (!sheet_->hasRunOut()) return;
    clock_->setTextColor(wrongRed);
    if (sheet_->hasResult() && sheet_->answeredCount() == 0) {
        saved_->saveSubmitted(sheet_->submissionText(), QString::number(sheet_->secondsSpent()));
        ui::toast("考试时间到，没有作答，成绩不变");
        return showReport();
    }
    ui::toast("考试时间到，正在交卷");
    submit();
}

void LXPracticeViewController::pick(int page, int option) {
    if (!sheet_->pick(page, option)) return;
    lastDeed_ = platform::Clock::now();
    if (isHandedIn()) takeBack();
    const auto& question = *sheet_->question(page);
    pager_->view(page)->showPicks(question);
    // Before saving: a slow disk would put off the next question, and what she picks there.
    if (Sheet::isSingleChoice(question)) turn_.once(300ms, [this, page] { turnFrom(page); });
    save();
}

/// The last page stays: her next tap would hand in the paper on a card that opened by itself.
void LXPracticeViewController::turnFrom(int page) {
    const bool turnsItHerself = pager_->isMoving();
    if (turnsItHerself || page + 1 == sheet_->pageCount()) return;
    // A finger that is down may correct the pick.
    if (ui::Window::shared().touches().isDown())
        return turn_.once(50ms, [this, page] { turnFrom(page); });
    letHerLook(500ms);
    pager_->turnTo(page + 1, true);
}

void LXPracticeViewController::save() {
    if (!saved_) return;
    if (!saved_->save(*sheet_)) ui::toast("答题进度保存失败");
    // An earlier pick may have come only now.
    const int page = pager_->page();
    if (const auto* question = sheet_->question(page)) pager_->view(page)->showPicks(*question);
}

void LXPracticeViewController::pause() {
    if (!sheet_->isRunning()) return;
    stopClock();
    tellService(true);
    const int total = sheet_->header().total > 0 ? sheet_->header().total : sheet_->questionCount();
    auto* alert = new LXAlertView(
        "休息一下", QString("共%1题, 已答%2题").arg(total).arg(sheet_->answeredCount()));
    alert->addAction({"继续做题", LXAlertAction::Filled, [this](auto&) {
                          tellService(false);
                          runClock();
                      }});
    alert->show(this);
}

void LXPracticeViewController::tellService(bool isPaused) {
    if (isPaused && isHandedIn()) return;
    LXPracticePauseCommand().pauseCurrentPractice(isPaused ? 1 : 2, sheet_->header().sheetID, {});
}

void LXPracticeViewController::viewDidDisappear(bool animated) {
    LXViewController::viewDidDisappear(animated);
    goAway();
    if (!isHandedIn() || isSubmitting_ || isOnStack()) return;
    ui::toast("联网后将自动交卷");
    Outbox::ofStudent().release(sheet_->header().sheetID);
    Outbox::ofStudent().send();
}

void LXPracticeViewController::viewDidAppear(bool animated) {
    LXViewController::viewDidAppear(animated);
    loadComments();
    goOn();
}

/// The clock runs only while the questions are seen, so it stops below another screen and when the
/// window is minimised.
void LXPracticeViewController::goAway() {
    if (!saved_ || !sheet_->isRunning()) return;
    stopClock();
    tellService(true);
    goesOnWhenSeen_ = true;
}

void LXPracticeViewController::goOn() {
    if (!isSeen()) return;
    if (!std::exchange(goesOnWhenSeen_, false)) return;
    tellService(false);
    runClock();
}

bool LXPracticeViewController::isSeen() const {
    return isShown() && !ui::Window::shared().isMinimised();
}

void LXPracticeViewController::confirmSubmission() {
    const int open = sheet_->answerableCount() - sheet_->answeredCount();
    if (open == 0 || sheet_->hasRunOut()) return submit();
    auto* alert = new LXAlertView("提示", QString("还有%1题未作答，确定交卷吗？").arg(open));
    alert->addAction({"继续做题", LXAlertAction::Outlined});
    alert->addAction({"交卷", LXAlertAction::Filled, [this](auto&) { submit(); }});
    alert->show(this);
}

void LXPracticeViewController::submit() {
    if (!saved_ || isSubmitting_) return;
    isSubmitting_ = true;
    stopClock();
    showCard();
    const auto ended = [this] { isSubmitting_ = false; };
    const auto answered = [this](const LXBaseCommand_output* output, bool failed) {
        if (!failed) return;
        toastFailure(output);
        if (!output || sheet_->hasRunOut()) return; // it goes out by itself
        if (isSeen()) takeBack();
        goesOnWhenSeen_ = true;
        goOn();
    };
    const auto& header = sheet_->header();
    LXSubmitPracticeCommand command;
    // The clock hands in what she left, and she may have gone on at another device.
    if (sheet_->hasRunOut())
        command.ago = std::chrono::floor<std::chrono::seconds>(platform::Clock::now() - lastDeed_);
    command.submitPractice(header.sheetID, header.sid, sheet_->submissionText(),
                           QString::number(sheet_->secondsSpent()),
                           {weakly(this, answered), busy(this, ended)});
}

bool LXPracticeViewController::isHandedIn() const {
    return saved_ && Outbox::ofStudent().postAbout(sheet_->header().sheetID).path ==
                         LXSubmitPracticeCommand().path;
}

void LXPracticeViewController::showReport() {
    saved_.reset();
    stopClock();
    giveWayTo(std::make_shared<LXPracticeReportViewController>(sheet_->header().sheetID, title()),
              route_.popToViewController.get());
}
