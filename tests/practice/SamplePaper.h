#pragma once

#include <QByteArray>

/// A timed paper of two minutes: a single choice, a multiple choice, and a question for paper in a
/// section that the header doesn't know.
inline QByteArray samplePaper() {
    return R"({"state": 1, "res": {
      "sheet": {"id": "7", "sid": "3", "title": "小测", "timers": "2", "countdown": true, "total": 3,
                "conf": [{"typeid": "1", "type": "单选题", "intro": "只有一项正确"},
                         {"typeid": "2", "type": "多选题", "intro": "少选不得分"}]},
      "collqid": ["12"], "answer": ["102"],
      "qlist": [
        {"converge": "1", "appcontent": [{"type": "txt", "value": "一加一"}], "answerdata": [
          {"id": "11", "num": 1, "typeid": 1, "explain": {"ccid": "Q1"}, "answer": [
            {"id": "101", "qid": "11", "title": "A", "state": 1},
            {"id": "102", "qid": "11", "title": "B"}]}]},
        {"converge": "2", "appcontent": [{"type": "txt", "value": "哪些是质数"}], "answerdata": [
          {"id": "12", "num": 2, "typeid": 2, "answer": [
            {"id": "201", "qid": "12", "title": "A"},
            {"id": "202", "qid": "12", "title": "B", "state": 1},
            {"id": "203", "qid": "12", "title": "C", "state": 1}]}]},
        {"converge": "9", "answerdata": [{"id": "13", "num": 3, "typeid": 4}]}]}})";
}
