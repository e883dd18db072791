/*
 * Shows a tree of books, chapters and sections as a flat list. books_ keeps the whole answer, and
 * rowsOf turns it into rows, adding the children of a node only where expanded_ holds its key.
 * Tapping a node with children changes expanded_ and rebuilds the rows without a new request;
 * tapping a leaf, or the pencil of a row, opens its questions.
 */
#include "practice/lists/LXSheetExamListViewController.h"

#include "platform/core/Notifications.h"
#include "practice/sheet/LXPracticeViewController.h"

using Tree = routes::QuestionTree;

void LXSheetExamListViewController::viewDidLoad() {
    const auto type = route_.myExerciseListType;
    // The type is used as an index without a fallback, so it must be 0 to 2.
    showList(
        QStringList{"章节练习", "错题本", "收藏夹"}[type], 0,
        [this, type](bool, auto done) {
            LXExamListCommand().getSheetExamListWith(route_.sid, type, done);
        },
        [this](auto& output) {
            books_ = output.exerciseLists.value_or(QList<CLTreeViewNode>());
            return rowsOf(books_);
        });
    if (type != Tree::Chapters)
        platform::observe(this, practice::changedNotify, [this](auto&) { loadAgain(); });
}

QList<TreeRow> LXSheetExamListViewController::rowsOf(const QList<CLTreeViewNode>& nodes,
                                                     const QString& parentsParent) const {
    QList<TreeRow> rows;
    for (const auto& node : nodes) {
        const auto& data = node.nodeData;
        // A node knows only its parent, so a section needs its book's id from parentsParent. Book
        // 1, chapter 5 and section 9 get the keys 1/0/0, 1/5/0 and 1/5/9.
        auto row = node.nodeLevel == 0   ? TreeRow{node, data.id, "0", "0"}
                   : node.nodeLevel == 1 ? TreeRow{node, data.pid, data.id, "0"}
                                         : TreeRow{node, parentsParent, data.pid, data.id};
        row.node.isExpanded = expanded_.contains(row.key());
        rows << row;
        if (row.node.isExpanded) rows += rowsOf(node.sonNodes, data.pid);
    }
    return rows;
}

PracticeCell::Content LXSheetExamListViewController::contentOf(const TreeRow& row) {
    // One text for each level, so nodeLevel must be 0 to 2.
    static const QStringList counts{"本书共计%1道", "本章共计%1道", "本节共计%1道"};
    const auto& node = row.node;
    return {.title = node.nodeData.name,
            .detail = counts[node.nodeLevel].arg(node.nodeData.qnums),
            .picture = ui::Image::named(node.sonNodes.isEmpty() ? "practice_leaf"
                                        : node.isExpanded       ? "practice_expanded"
                                                                : "practice_collapsed"),
            .indent = 16.0 * node.nodeLevel,
            .onPencil = [this, row] { open(row); }};
}

void LXSheetExamListViewController::select(const TreeRow& row, int) {
    if (row.node.sonNodes.isEmpty()) return open(row);
    // remove returns false if the key was not there, and only then is it inserted. Keys further
    // down stay, so a chapter left open is open again when its book is reopened.
    if (!expanded_.remove(row.key())) expanded_.insert(row.key());
    list_->rows = rowsOf(books_);
    table_->reload();
}

void LXSheetExamListViewController::open(const TreeRow& row) {
    const auto type = route_.myExerciseListType;
    pushView(std::make_shared<LXPracticeViewController>(
        routes::Practice{
            .isAnalysis = type != Tree::Chapters,
            .isCreatePractice = type == Tree::Chapters,
            .collectionDic =
                {.stype = "3", .sid = route_.sid, .bid = row.bid, .cid = row.cid, .nid = row.nid},
            .title = row.node.nodeData.name,
            .popToViewController = this},
        LXPracticeViewController::Options{.collection = type}));
}
