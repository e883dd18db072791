#pragma once

#include <memory>
#include <optional>
#include <typeinfo>
#include <vector>

#include "platform/view/pictures/ImageView.h"
#include "platform/view/scroll/ScrollView.h"
#include "platform/view/scroll/TableRows.h"
#include "platform/view/text/Label.h"

namespace ui {

class LoadMoreFooter;
class RefreshHeader;
class TableView;

/// One row of a table. Reused by its type and identifier: whoever fills it sets everything.
class TableCell : public View {
public:
    enum class Accessory { None, Arrow };

    TableCell();

    /// Own views go here; it makes room for the accessory.
    View* content() const { return content_; }
    Label* textLabel(); // made when first asked for, as is the next
    ImageView* imageView();

    void setAccessory(Accessory accessory);
    void setAccessoryView(View* view); // owned by the cell; null removes it
    /// Of the next touch. Transparent leaves the row as it is.
    void setHighlightColor(const QColor& color) { highlightColor_ = color; }
    IndexPath indexPath() const { return indexPath_; }

    virtual void prepareForReuse() {}
    virtual void setHighlighted(bool highlighted);
    virtual void setEditing(bool editing) { editing_ = editing; }
    bool isEditing() const { return editing_; }
    virtual void didLeaveScreen() {}

    void layoutSubviews() override;
    void touchBegan(const Touch& touch) override;
    void touchMoved(const Touch& touch) override;
    void touchEnded(const Touch& touch) override;
    void touchCancelled() override;

private:
    friend class TableView;
    void setSeparator(bool shown, double leftInset, const QColor& color);

    TableView* table_ = nullptr;
    View* content_;
    Label* textLabel_ = nullptr;
    ImageView* imageView_ = nullptr;
    std::optional<Accessory> accessory_ = Accessory::None; // nothing: a view of one's own
    View* accessoryView_ = nullptr;
    View* highlight_ = nullptr;
    View* separator_ = nullptr;
    QColor highlightColor_ = rgb(217, 217, 217);
    platform::Timer press_;
    QString identifier_;
    IndexPath indexPath_;
    bool highlighted_ = false;
    bool editing_ = false;
};

class TableDataSource {
public:
    virtual ~TableDataSource() = default;
    virtual int numberOfSections(TableView&) { return 1; }
    virtual int numberOfRows(TableView& table, int section) = 0;
    virtual TableCell* cellForRow(TableView& table, IndexPath path) = 0;
    virtual QString titleForHeader(TableView&, int) { return {}; }

private:
    friend class TableView;
    platform::Living living_; // no base: most sources are screens or views, which have that one
};

/// Everything a table asks or tells beyond its data. Heights below 0 mean the table's own.
class TableDelegate {
public:
    virtual ~TableDelegate() = default;
    virtual double heightForRow(TableView&, IndexPath) { return -1; }
    virtual double heightForHeader(TableView&, int /*section*/) { return -1; }
    virtual double heightForFooter(TableView&, int /*section*/) { return -1; }
    // The table owns these views. One that dequeueHeader() didn't give is destroyed when it leaves
    // the screen.
    virtual View* viewForHeader(TableView&, int /*section*/) { return nullptr; }
    virtual View* viewForFooter(TableView&, int /*section*/) { return nullptr; }
    virtual bool shouldHighlightRow(TableView&, IndexPath) { return true; }
    virtual void didSelectRow(TableView&, IndexPath) {}
    virtual void willDisplay(TableView&, TableCell&, IndexPath) {}
    virtual void didScroll(TableView&) {}

private:
    friend class TableView;
    platform::Living living_;
};

/// A list of rows in sections. Only what can be seen exists as views.
class TableView : public ScrollView {
public:
    enum class Style { Plain, Grouped }; // plain: the header of the top section stays in view

    explicit TableView(const QRectF& frame = {}, Style style = Style::Plain);
    ~TableView() override;

    // Source and delegate are held weakly; null is allowed, also while shown.
    void setDataSource(TableDataSource* source);
    void setDelegate(TableDelegate* delegate);

    void setRowHeight(double height); // of every row: rows are then not asked one by one
    double rowHeight() const;
    void setSectionHeights(double header, double footer); // where the delegate has no answer
    void setHeaderView(View* view); // above all rows; owned; a new height counts when set again
    View* headerView() const;
    void setFooterView(View* view);
    void setSeparators(bool shown, double leftInset = 15, const QColor& color = rgb(200, 199, 204));

    void setRefreshHeader(std::unique_ptr<RefreshHeader> header); // null removes it
    RefreshHeader* refreshHeader() const;
    void setLoadMoreFooter(std::unique_ptr<LoadMoreFooter> footer);
    LoadMoreFooter* loadMoreFooter() const;

    /// A cell that has left the screen, or a new one. The table owns it.
    template <class Cell, class... Arguments>
    Cell* dequeue(const QString& identifier, Arguments&&... arguments) {
        const auto kind = kindOf(typeid(Cell), identifier);
        if (auto* cell = reusable(kind)) return static_cast<Cell*>(cell);
        auto* cell = new Cell(std::forward<Arguments>(arguments)...);
        adopt(cell, kind);
        return cell;
    }

    /// A header or footer that has left the screen, or a new one. Whoever fills it sets everything.
    template <class Header, class... Arguments>
    Header* dequeueHeader(const QString& identifier, Arguments&&... arguments) {
        if (auto* header = reusableHeader(identifier, typeid(Header)))
            return static_cast<Header*>(header);
        auto* header = new Header(std::forward<Arguments>(arguments)...);
        adoptHeader(header, identifier);
        return header;
    }

    void reload();
    void reloadSection(int section);
    void insertRows(const std::vector<IndexPath>& rows); // the data has them

    enum class Position { None, Bottom }; // none: as little as it takes
    void scrollToRow(IndexPath path, Position position, bool animated);
    void setEditing(bool editing); // for the cells to follow

    TableCell* cellAt(IndexPath path) const;      // null when it isn't on the screen
    std::vector<TableCell*> visibleCells() const; // from top to bottom
    QRectF rectForRow(IndexPath path) const;

    void layoutSubviews() override;
    bool wheelTurned(const Wheel& wheel) override;

protected:
    void didScroll() override;
    void didLetGo() override;

private:
    friend class RefreshBand;
    friend class TableCell;
    void bandsChanged();
    static QString kindOf(const std::type_info& type, const QString& identifier);
    TableCell* reusable(const QString& identifier);
    void adopt(TableCell* cell, const QString& identifier);
    View* reusableHeader(const QString& identifier, const std::type_info& type);
    void adoptHeader(View* header, const QString& identifier);
    bool canHighlight(const TableCell& cell);
    void tapped(TableCell& cell);
    void setEndView(View*& place, View* view);

    struct Private;
    std::unique_ptr<Private> private_;
};

} // namespace ui
