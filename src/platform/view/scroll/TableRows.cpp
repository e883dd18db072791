/*
 * Stacks sections of header, rows and footer below each other and finds which of them lies at a
 * given y. Each section keeps its absolute top, while its row bottoms count from the end of its
 * header, so a lookup is plain arithmetic or a binary search. Sections are only appended after
 * clear(), and a row is only inserted into the last one, so no stored top ever has to shift. Apart
 * from rows() and has(), the lookups by index expect one that exists.
 */
#include "platform/view/scroll/TableRows.h"

#include <algorithm>

namespace ui {

void TableRows::clear(double top) {
    top_ = top;
    sections_.clear();
}

void TableRows::addSection(double header, int rows, double rowHeight, double footer) {
    sections_.push_back({bottom(), header, footer, rows, rowHeight, {}});
}

void TableRows::addSection(double header, const std::vector<double>& rowHeights, double footer) {
    std::vector<double> ends;
    ends.reserve(rowHeights.size());
    double end = 0;
    for (const double height : rowHeights) ends.push_back(end += height);
    sections_.push_back({bottom(), header, footer, int(rowHeights.size()), 0, std::move(ends)});
}

void TableRows::insertRow(int row, double height) {
    auto& section = sections_.back();
    auto& ends = section.ends;
    // Rows of one height have no `ends` yet: two rows of 44 become {44, 88}. Inserting 60 at row 1
    // makes that {44, 44, 88}, and adding 60 from there on gives {44, 104, 148}.
    while (int(ends.size()) < section.rows)
        ends.push_back(double(ends.size() + 1) * section.rowHeight);
    ends.insert(ends.begin() + row, row ? ends[row - 1] : 0);
    std::for_each(ends.begin() + row, ends.end(), [height](double& end) { end += height; });
    ++section.rows;
}

int TableRows::rows(int section) const {
    return section < 0 || section >= sections() ? 0 : sections_[section].rows;
}

TableRows::Span TableRows::section(int index) const {
    const auto& section = sections_[index];
    return {section.top, section.top + section.header + section.rowsHeight() + section.footer};
}

TableRows::Span TableRows::header(int index) const {
    const auto& section = sections_[index];
    return {section.top, section.top + section.header};
}

TableRows::Span TableRows::footer(int index) const {
    const double end = section(index).bottom;
    return {end - sections_[index].footer, end};
}

TableRows::Span TableRows::row(IndexPath path) const {
    const auto& section = sections_[path.section];
    const double top = section.top + section.header;
    if (section.ends.empty())
        return {top + path.row * section.rowHeight, top + (path.row + 1) * section.rowHeight};
    return {top + (path.row ? section.ends[path.row - 1] : 0), top + section.ends[path.row]};
}

int TableRows::sectionAt(double y) const {
    const auto found =
        std::partition_point(sections_.begin(), sections_.end(), [this, y](const Section& each) {
            return section(int(&each - sections_.data())).bottom <= y;
        });
    return int(found - sections_.begin());
}

int TableRows::rowAt(int index, double y) const {
    const auto& section = sections_[index];
    const double below = y - section.top - section.header;
    // A place in the header counts as row 0.
    if (below < 0) return 0;
    if (section.ends.empty())
        return section.rowHeight > 0
                   ? int(std::min<double>(below / section.rowHeight, section.rows))
                   : section.rows;
    return int(std::upper_bound(section.ends.begin(), section.ends.end(), below) -
               section.ends.begin());
}

} // namespace ui
