#pragma once

#include <compare>
#include <vector>

namespace ui {

struct IndexPath {
    int section = 0;
    int row = 0;
    auto operator<=>(const IndexPath&) const = default;
};

/// Where the headers, rows and footers of a table lie below each other. Finding the ones at a place
/// takes as long in 20 rows as in 20,000.
class TableRows {
public:
    struct Span {
        double top = 0;
        double bottom = 0;
        double height() const { return bottom - top; }
        bool meets(const Span& other) const { return top < other.bottom && other.top < bottom; }
    };

    void clear(double top);
    void addSection(double header, int rows, double rowHeight, double footer);
    void addSection(double header, const std::vector<double>& rowHeights, double footer);
    void insertRow(int row, double height); // into the last section

    int sections() const { return int(sections_.size()); }
    int rows(int section) const;
    bool has(IndexPath path) const { return path.row >= 0 && path.row < rows(path.section); }
    double bottom() const { return sections_.empty() ? top_ : section(sections() - 1).bottom; }

    Span section(int section) const;
    Span header(int section) const;
    Span footer(int section) const;
    Span row(IndexPath path) const;

    /// The first section or row that reaches below `y`; their count when none does.
    int sectionAt(double y) const;
    int rowAt(int section, double y) const;

private:
    struct Section {
        double top;
        double header;
        double footer;
        int rows;
        double rowHeight;         // of every row, while `ends` is empty
        std::vector<double> ends; // each row's bottom, below the header
        double rowsHeight() const { return ends.empty() ? rows * rowHeight : ends.back(); }
    };

    double top_ = 0;
    std::vector<Section> sections_;
};

} // namespace ui
