#include "platform/view/base/Look.h"

#include "platform/core/Device.h"

namespace ui {
namespace {

QFont font(double size, QFont::Weight weight) {
    static const QFont plain = [] {
        QFont font;
        // Other fonts would draw faces and the like in black.
        font.setFamilies({"Noto Sans CJK SC", "Noto Color Emoji"});
        // Hinted glyphs would make a text wider or narrower on each scale of the window.
        font.setHintingPreference(QFont::PreferNoHinting);
        return font;
    }();
    QFont font = plain;
    font.setPixelSize(std::max(1, qRound(size)));
    font.setWeight(weight);
    return font;
}

} // namespace

QFont systemFont(double size) { return font(size, QFont::Normal); }

QFont boldSystemFont(double size) { return font(size, QFont::Bold); }

QFont namedFont(const QString& name, double size) {
    QFont font = systemFont(size);
    font.setFamilies(QStringList(name) + font.families());
    return font;
}

QSizeF screenSize() { return platform::Device::current().screen; }

} // namespace ui
