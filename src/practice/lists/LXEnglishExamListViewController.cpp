/*
 * Lists the special topics of one subject and opens practice on the chosen one. showList gets a
 * loader and a function that finds the topics in the reply.
 */
#include "practice/lists/LXEnglishExamListViewController.h"

void LXEnglishExamListViewController::viewDidLoad() {
    showList(
        "专项练习", 0,
        [this](bool, auto done) { LXExamEnglishListCommand().getEnglishExamListWith(sid_, done); },
        [](auto& output) { return output.list; });
}

PracticeCell::Content LXEnglishExamListViewController::contentOf(
    const LXExamEnglishListData& topic) {
    return {.title = topic.name,
            .pictureUrl = topic.img,
            .state = "开始练习",
            .stateColor = artwork::blue};
}

void LXEnglishExamListViewController::select(const LXExamEnglishListData& topic, int) {
    // No sheet exists yet, so the route carries the topic's id and the subject instead.
    pushView(screens::make(
        routes::Practice{.isCreatePractice = true,
                         .collectionDic = {.stype = "1", .qtype = topic.id, .sid = sid_},
                         .popToViewController = this}));
}
