#pragma once

#include <QList>

#include "platform/core/Weak.h"
#include "platform/view/controls/PickerView.h"

/// One row of a picker; a province also has its cities.
struct LXPickerRow {
    QString name;
    QString id = {};
    QList<LXPickerRow> citysArray = {};
};
inline bool operator==(const LXPickerRow& a, const LXPickerRow& b) {
    return a.name == b.name && a.id == b.id && a.citysArray == b.citysArray;
}

class LXPickerViewDelegate {
public:
    /// A province with its city (null when it has none), or a year.
    virtual void selectPickerWith(const LXPickerRow* province, const LXPickerRow* city,
                                  const QString& year) = 0;

protected:
    ~LXPickerViewDelegate() = default;
};

/// Wheels at the bottom of a screen that choose a province with its city, or one item of a list.
/// Covers what is below the navigation bar, and removes itself once it is answered.
class LXPickerView : public ui::View {
public:
    enum Type { Region, List };

    LXPickerView(Type myType, platform::Weak<LXPickerViewDelegate> myDelegate);

    /// The rows may come later, and are shown at once: at those with these ids, one for each wheel,
    /// or else at the first ones. Another list that follows keeps what is picked by then.
    void setDataArray(const QList<LXPickerRow>& rows, const QStringList& ids = {});
    void reloadPickerView();

protected:
    ui::View* wheels() const { return picker_; }

private:
    void addButton(const QString& title, int tag, double x, std::function<void()> action);
    const QList<LXPickerRow>& rows(int wheel) const;
    void completeBtn();
    void cancelBtn();

    Type myType_;
    platform::Weak<LXPickerViewDelegate> myDelegate_;
    QList<LXPickerRow> dataArray_;
    ui::View* bar_;
    ui::PickerView* picker_;
};
