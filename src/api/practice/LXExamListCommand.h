#pragma once

#include "api/client/LXListCommand.h"

/// A book, a chapter or a section.
struct LXExerciseExamData {
    QString id;
    QString pid; // of the book of a chapter, of the chapter of a section
    QString name;
    QString qnums; // questions
    QString doneqnums;

    static void fields(auto& m, auto&& field) { field(NAMED(id, pid, name, qnums, doneqnums)); }
};

/// A row of a chapter tree.
struct CLTreeViewNode {
    int nodeLevel = 0; // 0 book, 1 chapter, 2 section
    int type = 0;      // as nodeLevel
    LXExerciseExamData nodeData;
    QList<CLTreeViewNode> sonNodes;

    bool isExpanded = false; // its children are shown

    static void fields(auto& m, auto&& field) {
        field("", m.nodeData);
        field("sub", m.sonNodes);
    }
};

struct LXExamListCommand_input : PageFields<20> {
    QString sid;

    static void fields(auto& m, auto&& field) {
        PageFields::fields(m, field);
        field(NAMED(sid));
    }
};

struct LXExamListCommand_output : LXBaseCommand_output {
    std::optional<QList<CLTreeViewNode>> exerciseLists; // the books; absent without a `res`

    static void fields(auto& m, auto&& field) { field("res.list", m.exerciseLists); }
    void mapped() {
        if (!res) return;
        if (!exerciseLists) exerciseLists.emplace();
        setLevels(*exerciseLists, 0);
    }

private:
    static void setLevels(QList<CLTreeViewNode>& nodes, int level) {
        for (auto& node : nodes) {
            node.nodeLevel = node.type = level;
            if (level == 2) node.sonNodes.clear();
            setLevels(node.sonNodes, level + 1);
        }
    }
};

/// A chapter tree.
class LXExamListCommand : public LXCommand<LXExamListCommand_input, LXExamListCommand_output> {
public:
    LXExamListCommand() : LXCommand("/zode/sheet/examlist") {}
    /// `type`: 0 all questions, 1 the wrong ones, 2 the favourites.
    void getSheetExamListWith(const QString& sid, int type, Completion complete) {
        path = QStringList{"/zode/sheet/examlist", "/zode/wrong/list", "/zode/coll/list"}.at(type);
        input.sid = sid;
        startGetWithComplete(std::move(complete));
    }
};
