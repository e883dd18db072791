/*
 * Opens a picker on an empty page, turns its wheels by taps, flicks and drags, and compares what
 * the delegate is told with a short string. That string has the province, the city and the year
 * with spaces between and a dash for null, so a region reads "北京 海淀 " and a list "- - 2019". A
 * button takes the picker off the page, so each answer needs a new open(), which also clears the
 * last one.
 */
#include "ui/LXPickerView.h"

#include "Page.h"

namespace {

struct Answers : platform::Living, LXPickerViewDelegate {
    void selectPickerWith(const LXPickerRow* province, const LXPickerRow* city,
                          const QString& year) override {
        told = (province ? province->name : "-") + " " + (city ? city->name : "-") + " " + year;
    }
    QString told;
};

struct PickerViewTest : Page {
    void open(LXPickerView::Type type, const QList<LXPickerRow>& rows,
              const QStringList& ids = {}) {
        answers.told.clear();
        page->add<LXPickerView>(type, &answers)->setDataArray(rows, ids);
    }
    void choose(const QString& row) {
        tap(row);
        watch(1s);
    }
    /// What is told by the tap on a button, which also lets the picker slide out.
    QString answer(const QString& button) {
        tap(button);
        // The delegate is told at once, while the picker is still on the page; it leaves within
        // the 200 ms that follow.
        const auto told = answers.told;
        EXPECT_EQ(page->subviews().size(), 1u);
        watch(200ms);
        EXPECT_TRUE(page->subviews().empty());
        return told;
    }
    Answers answers;
};

TEST_F(PickerViewTest, ChoosesAProvinceAndOneOfItsCities) {
    const QList<LXPickerRow> provinces{
        {"北京", "1", {{"海淀"}, {"朝阳"}}},
        {"河北", "2", {{"石家庄", "21"}, {"唐山", "22"}, {"保定", "23"}}},
        {"台湾", "3"}};
    open(LXPickerView::Region, provinces);
    EXPECT_EQ(answer("完成"), "北京 海淀 ");

    open(LXPickerView::Region, provinces);
    choose("河北");
    choose("唐山");
    choose("保定");
    EXPECT_FALSE(find("朝阳"));
    EXPECT_EQ(answer("完成"), "河北 保定 ");

    // The ids select the rows to begin with, here 河北 and 唐山. With a province that isn't in the
    // list, as 9 below, the city's id is of no use either and the first rows are taken.
    open(LXPickerView::Region, provinces, {"2", "22"});
    EXPECT_EQ(answer("完成"), "河北 唐山 ") << "those of the student";
    open(LXPickerView::Region, provinces, {"9", "22"});
    EXPECT_EQ(answer("完成"), "北京 海淀 ");

    open(LXPickerView::Region, provinces);
    choose("河北");
    choose("台湾");
    // 台湾 has no cities, so the city is null instead of one left over from 河北.
    EXPECT_EQ(answer("完成"), "台湾 - ") << "without a city";
}

TEST_F(PickerViewTest, KeepsWhatIsPickedWhenAnotherListFollows) {
    QList<LXPickerRow> provinces{{"北京", "1", {{"海淀", "11"}}},
                                 {"河北", "2", {{"石家庄", "21"}, {"唐山", "22"}}}};
    open(LXPickerView::Region, provinces, {"1", "11"});
    choose("河北");
    choose("唐山");
    // Moves 河北 from index 1 to 2, so the pick has to be found again by its row and not by its
    // index. It also wins over the ids passed with the new list.
    provinces.prepend({"天津", "3"});
    dynamic_cast<LXPickerView&>(*page->subviews().front()).setDataArray(provinces, {"1", "11"});
    EXPECT_EQ(answer("完成"), "河北 唐山 ");
}

TEST_F(PickerViewTest, ChoosesFromAList) {
    const QList<LXPickerRow> years{{"2018"}, {"2019"}};
    open(LXPickerView::List, years);
    choose("2019");
    EXPECT_EQ(answer("完成"), "- - 2019");
    open(LXPickerView::List, years);
    EXPECT_EQ(answer("取消"), "");
}

TEST_F(PickerViewTest, TakesWhatIsInTheMiddleWhileAWheelStillTurns) {
    QList<LXPickerRow> years;
    for (int year = 2018; year < 2048; ++year) years << LXPickerRow{QString::number(year)};
    const auto seen = [&] {
        const auto isInTheMiddle = [](const LXPickerRow& row) {
            const auto* label = find(row.name);
            // Only the row in the middle is fully opaque, which tells it from its neighbours.
            return label && label->alpha() == 1;
        };
        return "- - " + std::ranges::find_if(years, isInTheMiddle)->name;
    };
    // Asks at three moments of the same flick; whichever row is in the middle then has to be the
    // answer, without waiting for the wheel to stop.
    for (const auto still : {40ms, 200ms, 400ms}) {
        open(LXPickerView::List, years);
        window.renderNow();
        hands::flick({160, 500}, {160, 400});
        watch(still);
        const auto middle = seen();
        EXPECT_NE(middle, "- - 2018");
        EXPECT_EQ(answer("完成"), middle);
    }
    open(LXPickerView::List, years);
    tap("2019");
    // No time passes after the tap, so the row that the wheel is heading for counts, not the one
    // still in the middle.
    EXPECT_EQ(answer("完成"), "- - 2019") << "where she has tapped";

    open(LXPickerView::List, years);
    window.renderNow();
    // Pulls the wheel beyond its first row; the answer must still be a row of the list.
    hands::drag({160, 400}, {160, 500}); // past its end
    EXPECT_EQ(answer("完成"), "- - 2018");
}

TEST_F(PickerViewTest, CitiesFollowTheProvinceWhileItTurns) {
    open(LXPickerView::Region, {{"北京", "1", {{"海淀"}, {"朝阳"}}}, {"河北", "2", {{"唐山"}}}});
    // Picks the second city first, an index that the single city of 河北 doesn't have.
    choose("朝阳");
    hands::drag({80, 400}, {80, 370}, false);
    watch(20ms);
    // The cities change while the finger is still down, as soon as another province reaches the
    // middle.
    EXPECT_TRUE(find("唐山"));
    EXPECT_FALSE(find("海淀"));
    window.touchEnded({80, 370});
    EXPECT_EQ(answer("完成"), "河北 唐山 ");
}

TEST_F(PickerViewTest, AnswersNothingBeforeThereIsAnythingToChoose) {
    for (const auto type : {LXPickerView::Region, LXPickerView::List}) {
        open(type, {});
        // A call with nulls would read "- - ", so an empty string shows that the delegate wasn't
        // called, though the picker closes as usual.
        EXPECT_EQ(answer("完成"), "");
    }
}

} // namespace
