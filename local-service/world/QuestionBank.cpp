/*
 * Turns the practice file of a subject into a tree of books and a flat list of questions, in the
 * form that sheets use. The constructor does all the building; the other public methods select
 * from the result or count in it. Ids are made from positions, two digits for each level, so an id
 * begins with the ids of everything it stands in. Finding the parts of a place, counting them for
 * the tree and telling the book of a section all rest on that.
 */
#include "local-service/world/QuestionBank.h"

#include <QRegularExpression>

namespace local {
namespace {

/// A text with pictures in it, such as "[curve/cubic 900x640]", as lists of items.
QJsonArray richText(const QString& text) {
    // The name of a picture cannot contain a space; brackets that do not fit the pattern stay
    // ordinary text.
    static const QRegularExpression picture(R"(\[(\w+/\S+) (\d+)x(\d+)\])");
    QJsonArray items;
    const auto addText = [&items](const QString& part) {
        if (!part.isEmpty()) items.append(QJsonObject{{"type", "txt"}, {"value", part}});
    };
    // The end of the last picture, from where the next text starts. "See [curve/cubic 900x640]."
    // becomes the text "See ", a picture and the text ".".
    qsizetype end = 0;
    for (const auto& match : picture.globalMatch(text)) {
        addText(text.mid(end, match.capturedStart() - end));
        end = match.capturedEnd();
        const auto width = match.captured(2), height = match.captured(3);
        items.append(QJsonObject{
            {"type", "img"},
            {"value",
             QString("http://{host}/pictures/%1?w=%2&h=%3").arg(match.captured(1), width, height)},
            {"w", width.toInt()},
            {"h", height.toInt()}});
    }
    addText(text.mid(end));
    return items;
}

} // namespace

QuestionBank::QuestionBank(const Service& service, const QString& subject)
    : id_(subject), subject_(service.content("practice/" + subject).object()) {
    // The types must be there before the books, as addQuestion looks them up. Taking both lists
    // out leaves subject_ with just the remaining fields. The first type and the first book get
    // the same id, so an id alone does not tell which of them is meant.
    for (auto type : objects(subject_.take("types"))) {
        type["id"] = numbered(root(), types_.size() + 1);
        types_.append(type);
    }
    books_ = addNodes(subject_.take("books").toArray(), root());
}

// Adding 1000 gives subjects below 9000 four digits, "12" becoming "1012", so that the root of one
// is never the beginning of another's.
QString QuestionBank::root() const { return QString::number(1000LL + id_.toInt()); }

/// Where a question stands.
void QuestionBank::addPlace(QJsonObject& object, const QString& section) const {
    // Cuts the levels off the id of the section: "1001020304" stands in chapter "10010203" of book
    // "100102". This needs two digits per level, and so at most 99 entries in each.
    object["sid"] = id_;
    object["bid"] = section.chopped(4);
    object["cid"] = section.chopped(2);
    object["nid"] = section;
}

QJsonArray QuestionBank::addNodes(const QJsonArray& nodes, const QString& parent) {
    QJsonArray rows;
    for (const auto& node : objects(nodes)) {
        const auto id = numbered(parent, rows.size() + 1);
        names_[id] = node["name"].toString();
        if (node.contains("questions")) {
            // Must come before the questions are added, since part() reads the name of the section
            // from here.
            sections_[id] = node;
            for (const auto& question : objects(node["questions"])) addQuestion(question, id);
        }
        // A node without "sub" gives an empty list, which ends the recursion.
        rows.append(QJsonObject{{"id", id},
                                {"pid", parent},
                                {"name", node["name"]},
                                {"sub", addNodes(node["sub"].toArray(), id)}});
    }
    return rows;
}

void QuestionBank::addQuestion(const QJsonObject& question, const QString& section) {
    // Counts back from the end over the questions of this section. That is enough because a
    // section adds its questions one after another; after two of them the next id ends in 03.
    qsizetype count = 0;
    while (count < questions_.size() &&
           questions_.at(questions_.size() - 1 - count)["nid"] == section)
        ++count;
    const auto id = numbered(section, count + 1);

    // A question whose type is not in the list gets the first one, so a subject with questions
    // needs at least one type.
    auto type = types_.first().toObject();
    for (const auto& other : objects(types_)) {
        if (other["name"] == question["type"]) type = other;
    }
    const bool hasParts = question.contains("parts");
    // A question without parts serves as its own single part, so later code can deal with parts
    // alone. Its text is removed there because the question already shows it.
    const auto parts = hasParts ? question["parts"].toArray() : QJsonArray{question};
    QJsonArray made;
    for (auto part : objects(parts)) {
        if (!hasParts) part.remove("text");
        if (hasParts && !part.contains("text")) part["text"] = QString("(%1)").arg(made.size() + 1);
        made.append(this->part(part, numbered(id, made.size() + 1), type));
    }
    QJsonObject object{{"id", id},
                       {"uniqid", id},
                       {"typeid", type["id"]},
                       {"typename", type["name"]},
                       {"converge", "0"},
                       {"split", hasParts},
                       {"appcontent", richText(question["text"].toString())},
                       {"answerdata", made}};
    addPlace(object, section);
    questions_.append(object);
}

QJsonObject QuestionBank::part(const QJsonObject& part, const QString& id,
                               const QJsonObject& type) const {
    // Without the two digits of the part and the two of the question, the id is that of the
    // section.
    const auto section = id.chopped(4);
    QJsonArray options;
    for (const auto& text : part["options"].toArray()) {
        // Options are lettered by position, and "right" holds the letters of the right ones: "AC"
        // gives the first and third a state of 1. Without "right" each option has 0.
        const QString label(QChar('A' + int(options.size())));
        options.append(QJsonObject{{"id", numbered(id, options.size() + 1)},
                                   {"qid", id},
                                   {"title", label},
                                   {"appcontent", richText(text.toString())},
                                   {"state", int(part["right"].toString().contains(label))}});
    }
    const auto video = part["video"].toBool() ? "Q" + id : QString();
    const auto point = sections_[section]["name"].toString();
    QJsonObject object{
        {"id", id},
        {"typeid", type["answer"]},
        {"typename", type["name"]},
        {"appcontent", richText(part["text"].toString())},
        {"answer", options},
        {"explain", QJsonObject{{"id", id},
                                {"qid", id},
                                {"appcontent", richText(part["why"].toString())},
                                {"ccid", video},
                                {"video_extra", ""}}},
        {"book", QJsonArray{QJsonObject{{"title", point},
                                        {"url", pageLink("/practice/point?id=" + section)}}}}};
    addPlace(object, section);
    return object;
}

// A question keeps just the wanted parts and drops out when none is left. The order is that of the
// bank, not of the ids passed in, and the bank's own questions stay whole because the loop works
// on copies.
QList<QJsonObject> QuestionBank::questions(const QStringList& parts) const {
    QList<QJsonObject> found;
    for (auto question : questions_) {
        QJsonArray kept;
        for (const auto& part : partsOf(question)) {
            if (parts.contains(part["id"].toString())) kept.append(part);
        }
        if (kept.isEmpty()) continue;
        question["answerdata"] = kept;
        found.append(question);
    }
    return found;
}

QStringList QuestionBank::parts(const QString& place) const {
    QStringList ids;
    for (const auto& question : questions_) {
        for (const auto& part : partsOf(question)) {
            // The place may be a book, a chapter, a section or a single question, as each is the
            // beginning of its parts' ids.
            if (part["id"].toString().startsWith(place)) ids << part["id"].toString();
        }
    }
    return ids;
}

QJsonArray QuestionBank::tree(const QStringList& parts, const QStringList& done) const {
    // A std::function, since the lambda calls itself for the level below.
    const std::function<QJsonArray(const QJsonArray&)> count = [&](const QJsonArray& nodes) {
        QJsonArray rows;
        for (auto node : objects(nodes)) {
            const auto numberIn = [id = node["id"].toString()](const QStringList& parts) {
                return int(
                    std::ranges::count_if(parts, [&](auto& part) { return part.startsWith(id); }));
            };
            // Leaves out branches without any of the wanted parts. Two parts in different
            // questions of section "1001010101" count 2 there and in its chapter and book; if one
            // of them is also in done, "doneqnums" is 1.
            if (numberIn(parts) == 0) continue;
            node["qnums"] = numberIn(parts);
            node["doneqnums"] = numberIn(done);
            node["sub"] = count(node["sub"].toArray());
            rows.append(node);
        }
        return rows;
    };
    return count(books_);
}

// Empty for a part without options, which is how the daily practice recognises what it cannot use.
QStringList rightOptions(const QJsonObject& part) {
    QStringList ids;
    for (const auto& option : objects(part["answer"])) {
        if (option["state"] == 1) ids << option["id"].toString();
    }
    return ids;
}

} // namespace local
