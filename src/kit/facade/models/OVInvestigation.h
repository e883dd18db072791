#pragma once

#include <QList>
#include <QString>

struct OVInvestigationOption {
    QString ID;
    QString content;
    bool isCorrectItem = false;
    bool isSelected = false; // by me
    quint64 totalSumOfUsers = 0;
    QList<qint64> users; // who chose it
};

enum class OVInvestigationQuestionType { SingleChoice, MultipleChoice, Text };

struct OVInvestigationQuestion {
    QString ID;
    QString content;
    QString essayAnswer; // mine
    OVInvestigationQuestionType questionType = OVInvestigationQuestionType::SingleChoice;
    QList<OVInvestigationOption> options;
    quint64 totalSumOfUsers = 0;
    QList<qint64> users; // who answered it
    quint64 score = 0;
};

/// A vote or a survey.
struct OVInvestigation {
    QString ID;
    qint64 ownerID = 0;
    QString theme;
    bool isForce = false; // it can't be skipped
    bool isPublished = false;
    bool isResultPublished = false;
    bool hasTerminated = false;
    QList<qint64> users; // who submitted it
    QList<OVInvestigationQuestion> questions;
    bool isHaveAnswer = false; // the application's to set
};

/// An option that I chose, or my text.
struct OVInvestigationMyAnswer {
    QString questionID{};
    QString optionID{};
    QString essayAnswer{};
};

enum class OVCardType { SingleChoice = 1, MultipleChoice = 2 };

/// How one item of an answer card fared.
struct OVCardAnswerInfo {
    int choosedNum = 0;
    bool isRigth = false;

    bool operator==(const OVCardAnswerInfo&) const = default;
};
