/*
 * Loads the sample class from its script and media files. readCues turns the script into timed
 * cues, and load derives the slides and the classmates from them, while voice and films come from
 * files of their own. A file that cannot be read counts as empty and raises no error.
 */
#include "local-service/live/class/Lesson.h"

#include <algorithm>
#include <cstring>
#include <sstream>

#include "kit/base/files/WholeFile.h"

namespace local::live {
namespace {

std::string contentOf(const std::string& path) { return readWholeFile(path).value_or(""); }

std::vector<Lesson::Cue> readCues() {
    std::vector<Lesson::Cue> cues;
    std::istringstream script(contentOf(LESSON_SCRIPT));
    for (std::string line; std::getline(script, line);) {
        std::istringstream words(line);
        Lesson::Cue cue{};
        int percent = 0;
        // A line counts when it starts with two numbers and a word; the rest may be missing.
        if (!(words >> cue.part >> percent >> cue.verb)) continue; // a comment
        std::getline(words >> std::ws, cue.rest);
        // Percent are of one part: part 3 at 50 gives 20 s * 250 / 100 = 50 s. Cues stay in the
        // order of the script, so that must go by time.
        cue.time = Lesson::partLength * (100 * (cue.part - 1) + percent) / 100;
        cues.push_back(std::move(cue));
    }
    return cues;
}

KtPage readSlide(uint32_t number, const std::string& title) {
    const std::string path = SAMPLE_SLIDES "/page" + std::to_string(number);
    KtPage page;
    page.id = number;
    page.width = 960;
    page.height = 720;
    page.titleText = title;
    page.animationConfig = contentOf(path + ".xml");
    page.bytes = share(contentOf(path + ".swf"));
    return page;
}

Lesson::Film readFilm(const std::string& name, int width, int height, int bitsPerPixel) {
    Lesson::Film film{width, height, {}};
    const std::string bytes = contentOf(CLASS_MEDIA "/" + name);
    // At 12 bits, a picture of 320 by 240 takes 115200 bytes. An incomplete one at the end of the
    // file is left out.
    const size_t size = static_cast<size_t>(width) * height * bitsPerPixel / 8;
    for (size_t at = 0; at + size <= bytes.size(); at += size)
        film.pictures.push_back(bytes.substr(at, size));
    return film;
}

std::vector<int16_t> readVoice() {
    const std::string bytes = contentOf(SAMPLE_RECORDS "/voice.raw");
    // The samples are taken in the machine's byte order, and an odd last byte is dropped.
    std::vector<int16_t> voice(bytes.size() / sizeof(int16_t));
    std::memcpy(voice.data(), bytes.data(), voice.size() * sizeof(int16_t));
    return voice;
}

} // namespace

Lesson Lesson::load() {
    Lesson lesson{.cues = readCues(),
                  .slides = {},
                  .classmates = {},
                  .voice = readVoice(),
                  .faces = readFilm("teacher.raw", 320, 240, 12),
                  .screens = readFilm("desktop.raw", 640, 480, 24)};
    for (const Cue& cue : lesson.cues) {
        if (cue.verb == "page") lesson.slides.push_back(readSlide(cue.part, cue.rest));
        // The first word of a chat cue is the writer's name. Each name is kept once, in the order
        // of first appearance.
        const std::string name = cue.rest.substr(0, cue.rest.find(' '));
        if (cue.verb == "chat" && std::ranges::count(lesson.classmates, name) == 0)
            lesson.classmates.push_back(name);
    }
    return lesson;
}

} // namespace local::live
