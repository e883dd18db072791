/*
 * Finds an installed font with fontconfig and reads its letters with FreeType, scaled from the
 * font's own units to glyphUnitsPerEm. The methods share one face, and advance() and outline()
 * each load a letter into its single slot in place of the last, so an object can't serve two
 * threads at once.
 */
#include "local-service/slides/Typeface.h"

#include <fontconfig/fontconfig.h>
#include <freetype/freetype.h>
#include <freetype/ftoutln.h>

#include <stdexcept>

#include "local-service/slides/SwfWriter.h"

using namespace page;

namespace slides {
namespace {

Point between(Point a, Point b, float t) { return {a.x + (b.x - a.x) * t, a.y + (b.y - a.y) * t}; }

struct Pen {
    Path path;
    float scale;

    // Fonts have y running up, pages have it running down.
    Point at(const FT_Vector* v) const { return {float(v->x) * scale, float(-v->y) * scale}; }

    /// The format has only quadratic curves. Two come closer than an eye can tell.
    void cubicTo(Point first, Point second, Point to) {
        // On a line with the points 0, 4, 8 and 12, early is 3, late is 9 and the curves join at
        // 6.
        const Point early = between(path.segments().back().to, first, 0.75f);
        const Point late = between(to, second, 0.75f);
        path.curveTo(early, between(early, late, 0.5f));
        path.curveTo(late, to);
    }
};

template <auto draw, class... Vectors>
int withPen(Vectors... points, void* user) {
    // FreeType hands back the pen as a plain pointer. Three points mean a cubic curve, which Pen
    // has to split; the other steps go straight to the path. Returning 0 lets the decomposition go
    // on.
    Pen& pen = *static_cast<Pen*>(user);
    if constexpr (sizeof...(points) == 3) (pen.*draw)(pen.at(points)...);
    else (pen.path.*draw)(pen.at(points)...);
    return 0;
}

} // namespace

Typeface::Typeface(const std::string& family, bool bold) {
    FcPattern* wanted =
        FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, family.c_str(), FC_WEIGHT, FcTypeInteger,
                       bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR, nullptr);
    FcDefaultSubstitute(wanted);
    FcResult result{};
    FcPattern* found = FcFontMatch(nullptr, wanted, &result);
    FcChar8* file = nullptr;
    int index = 0;
    FcPatternGetString(found, FC_FILE, 0, &file);
    FcPatternGetInteger(found, FC_INDEX, 0, &index);
    const bool opened =
        file && FT_Init_FreeType(&library_) == 0 &&
        FT_New_Face(library_, reinterpret_cast<const char*>(file), index, &face_) == 0;
    // Not earlier, because file points into this pattern.
    FcPatternDestroy(found);
    FcPatternDestroy(wanted);
    // Fontconfig offers the nearest font when the family isn't installed, so the name has to be
    // compared.
    if (!opened || face_->family_name != family) throw std::runtime_error("no font " + family);
}

// Closes the face along with the library.
Typeface::~Typeface() { FT_Done_FreeType(library_); }

bool Typeface::has(char32_t code) const { return FT_Get_Char_Index(face_, code) != 0; }

float Typeface::advance(char32_t code) const {
    FT_Load_Char(face_, code, FT_LOAD_NO_SCALE);
    // An advance of 500 in a font with 1000 units per em becomes 10240.
    return float(face_->glyph->advance.x) * glyphUnitsPerEm / float(face_->units_per_EM);
}

Path Typeface::outline(char32_t code) const {
    using V = const FT_Vector*;
    const FT_Outline_Funcs steps{withPen<&Path::moveTo, V>,
                                 withPen<&Path::lineTo, V>,
                                 withPen<&Path::curveTo, V, V>,
                                 withPen<&Pen::cubicTo, V, V, V>,
                                 0,
                                 0};
    Pen pen{Path(), glyphUnitsPerEm / float(face_->units_per_EM)};
    FT_Load_Char(face_, code, FT_LOAD_NO_SCALE);
    FT_Outline_Decompose(&face_->glyph->outline, &steps, &pen);
    return pen.path;
}

} // namespace slides
