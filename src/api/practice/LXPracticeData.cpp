/*
 * Walks questions, sub-questions and options in their order and joins the picked ones into one
 * text.
 */
#include "api/practice/LXPracticeData.h"

QString submissionText(const QList<LXSingleTestData>& questions) {
    QString text = "";
    for (const auto& question : questions) {
        for (const auto& part : question.answerdata) {
            for (const auto& option : part.answer) {
                if (!option.isSelect) continue;
                // The comma comes before each entry but the first, so none trails.
                if (!text.isEmpty()) text += ',';
                text += option.qid + '_' + option.answerID + '|' + option.title + '_' +
                        QString::number(part.answerType);
            }
        }
    }
    return text;
}
