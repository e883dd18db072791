#include "kit/page/Animations.h"

#include <set>

#include "kit/base/core/Xml.h"

namespace page {
namespace {

const xml::Element* slideOf(const xml::Element* root) {
    if (!root) return nullptr;
    const std::string_view name = root->Value();
    if (name == "conf")
        return xml::child(xml::child(xml::child(root, "module"), "docpage"), "slide");
    return name == "slide" ? root : nullptr;
}

} // namespace

int Animations::restAtOrAfter(int step) const {
    if (step < 0 || step > lastStep()) return -1;
    while (step < lastStep() && !effects[step].startsStep()) ++step;
    return step;
}

int Animations::restAtOrBefore(int step) const {
    if (step < 0 || step > lastStep()) return -1;
    if (step == 0 || (step == lastStep() && effects.back().startsStep())) return step;
    step = std::min(step, lastStep() - 1);
    while (step > 0 && !effects[step].startsStep()) --step;
    return step;
}

Animations ParseAnimationXml(std::string_view text) {
    const auto root = xml::parse(text);
    const xml::Element* slide = slideOf(root.get());

    std::set<std::string> invisible;
    for (const auto* clip : xml::children(xml::child(slide, "InvisibleWhenLoad"), "MovieClip")) {
        invisible.insert(xml::text(clip));
    }

    Animations animations{transitionNamed(xml::attribute(slide, "type")), {}};
    for (const auto* effect : xml::children(xml::child(slide, "animations"), "Effect")) {
        const std::string clipName = xml::childText(effect, "MovieClip");
        animations.effects.push_back({.clipName = clipName,
                                      .trigger = xml::childText(effect, "Trigger"),
                                      .type = xml::childText(effect, "Type"),
                                      .direction = xml::childText(effect, "Direction"),
                                      .speed = xml::childText(effect, "Speed"),
                                      .exit = xml::childText(effect, "IsExit") == "true",
                                      .visibleWhenLoaded = !invisible.contains(clipName)});
    }
    return animations;
}

} // namespace page
