/*
 * Finds a recorded lesson by its id, counting through the chapters of its series.
 */
#include "local-service/world/Lessons.h"

#include "local-service/http/Service.h"

namespace local {

Lesson findLesson(const Service& service, const QString& id) {
    Lesson lesson{.series = id.chopped(std::min<qsizetype>(id.size(), 2)),
                  .number = id.right(2).toInt()};
    // Refuses ids that merely read as a number: "3+5" would give lesson 5 of series 3, whose id is
    // "305".
    if (numbered(lesson.series, lesson.number) != id) return {};
    // Counts on across chapters, so the next lesson may open another chapter.
    int number = 0;
    for (const auto& chapter : objects(service.content("lessons")[lesson.series])) {
        for (const auto& name : texts(chapter["lessons"])) {
            ++number;
            if (number == lesson.number) {
                lesson.chapter = chapter;
                lesson.name = name;
            } else if (number == lesson.number + 1) {
                lesson.next = name;
            }
        }
    }
    return lesson;
}

} // namespace local
