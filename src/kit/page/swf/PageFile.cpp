/*
 * Turns a page's bytes into a still Movie: a JPEG becomes one filled rectangle, a SWF its first
 * frame. Control runs from readPage through bodyOf to MovieReader, which takes the tags in file
 * order. Definitions fill the dictionary and placements look characters up there, so a character
 * has to be defined before it is placed. Bitmaps wait until the tags of that frame are read, as
 * they share one limit on what is kept.
 */
#include "kit/page/swf/PageFile.h"

#include "kit/page/swf/Bitmaps.h"
#include "kit/page/swf/Shapes.h"
#include "kit/page/swf/Tags.h"

namespace page {
namespace {

constexpr size_t headerSize = 8;
constexpr size_t maxBodySize = 64 << 20;
constexpr size_t maxJpegTablesSize = 4096;
constexpr size_t maxNameSize = 255;
constexpr int pictureVersion = 8;

// A few sprites that each hold the one before twice would be billions of things to draw.
constexpr size_t maxParts = 500'000;
constexpr int maxLevels = 64;

/// What follows the header. The length in there isn't believed.
std::string bodyOf(std::string_view file) {
    // versionOf gives 0 for a movie shorter than its header, so the substr below can't start
    // behind the file's end.
    if (versionOf(file) == 0) return {};
    const std::string_view body = file.substr(headerSize);
    return file[0] == 'C' ? inflated(body, maxBodySize) : std::string(body.substr(0, maxBodySize));
}

// A vote: opaque pixels count for, partly transparent ones against, invisible ones not at all. 10
// opaque and 4 partly transparent make 6, so solid; 3 and 5 make -2, so not. A tie counts as
// solid, and so does a picture without pixels.
bool isSolid(const Bitmap& bitmap) {
    if (bitmap.opaque) return true;
    ptrdiff_t more = 0;
    for (const uint32_t pixel : bitmap.pixels) {
        const uint32_t alpha = pixel >> 24;
        more += alpha == 255 ? 1 : alpha > 0 ? -1 : 0;
    }
    return more >= 0;
}

std::optional<Rect> readFrame(BitReader& in) {
    const Rect frame = in.rect();
    in.u32(); // frame rate and count
    if (in.failed() || frame.width() <= 0 || frame.height() <= 0) return std::nullopt;
    return frame;
}

/// The body of a tag that the file's end cuts is what there is of it.
std::pair<Tag, BitReader> readTag(BitReader& in) {
    // The upper ten bits are the tag, the lower six the length, where 63 means that the length
    // follows in four bytes: 0x0243 is tag 9 with 3 bytes. The body gets its own reader, so a
    // handler that leaves bytes unread doesn't shift the next tag.
    const unsigned head = in.u16();
    const size_t length = (head & 0x3f) == 0x3f ? in.u32() : head & 0x3f;
    return {Tag(head >> 6), BitReader(in.bytes(length))};
}

bool definesBitmap(Tag tag) {
    return tag == Tag::defineBits || tag == Tag::defineBitsJpeg2 || tag == Tag::defineBitsJpeg3 ||
           tag == Tag::defineBitsLossless || tag == Tag::defineBitsLossless2;
}

/// Sums up what a display list holds, and drops what makes it too much.
void measure(Character& sprite) {
    // Inner characters were measured when they were defined, so their totals are just added up.
    // put stores no clip without a character, hence no null check. With 400,000 parts so far, a
    // clip of 150,000 is erased, while a later one of 100,000 still fits.
    for (auto entry = sprite.clips.begin(); entry != sprite.clips.end();) {
        const Clip& clip = entry->second;
        const Character& inner = *clip.character;
        if (inner.levels >= maxLevels || sprite.parts + inner.parts > maxParts) {
            entry = sprite.clips.erase(entry);
            continue;
        }
        sprite.parts += inner.parts;
        sprite.levels = std::max(sprite.levels, inner.levels + 1);
        sprite.bounds.add(clip.state.matrix.map(inner.bounds));
        ++entry;
    }
}

class MovieReader {
public:
    std::unique_ptr<Movie> read(BitReader in) {
        const std::optional<Rect> frame = readFrame(in);
        if (!frame) return nullptr;
        // Fills in root may point to Bitmaps that are still empty here; readBitmaps fills them in
        // place.
        Character root = readFirstFrame(in, true);
        readBitmaps();
        return std::make_unique<Movie>(*frame, background_, std::move(root));
    }

private:
    // Serves the page itself and, through define, its sprites. Only the root defines characters;
    // in a sprite such tags are passed over. What comes behind the first showFrame is not read.
    Character readFirstFrame(BitReader& in, bool isRoot) {
        Character sprite;
        for (;;) {
            auto [tag, body] = readTag(in);
            if (tag == Tag::end || tag == Tag::showFrame) break;
            if (!changeDisplayList(tag, body, sprite.clips) && isRoot) define(tag, body);
        }
        measure(sprite);
        return sprite;
    }

    /// As the button looks at rest.
    Character readButton(BitReader& in, bool isSecond) {
        enum { isSeenAtRest = 0x01, hasFilters = 0x10, hasBlendMode = 0x20 };
        if (isSecond) in.bytes(3); // its kind, and where its actions begin
        Character button;
        // A zero byte ends the records. They carry no length, so the fields of a state that isn't
        // shown have to be read too, or the next record would start at the wrong byte.
        while (const unsigned flags = in.u8()) {
            Clip clip{character(in.u16())};
            const int depth = in.u16();
            clip.state.matrix = in.matrix();
            if (isSecond) clip.state.colours = in.colourTransform(true);
            if (isSecond && flags & hasFilters) skipFilters(in);
            if (isSecond && flags & hasBlendMode) in.u8();
            if (in.failed()) break;
            if (flags & isSeenAtRest) put(std::move(clip), depth, button.clips);
        }
        measure(button);
        return button;
    }

    static void skipFilters(BitReader& in) {
        enum { gradientGlow = 4, convolution = 5, gradientBevel = 7 };
        constexpr size_t sizes[]{23, 9, 15, 27, 19, 13, 80, 19};
        for (unsigned left = in.u8(); left > 0; --left) {
            const unsigned kind = in.u8();
            // The size of an unknown kind isn't known, so the next filter can't be found; failing
            // the reader makes readButton stop.
            if (kind >= std::size(sizes)) return in.fail();
            // These kinds have a part of varying length besides the fixed size below: a gradient
            // of two colours takes 10 bytes and then 19, a convolution of 3 by 3 takes 36 and then
            // 13.
            if (kind == gradientGlow || kind == gradientBevel) in.bytes(5 * in.u8());
            if (kind == convolution) {
                const unsigned columns = in.u8();
                in.bytes(4 * columns * in.u8());
            }
            in.bytes(sizes[kind]);
        }
    }

    bool changeDisplayList(Tag tag, BitReader& in, std::map<int, Clip>& clips) {
        switch (tag) {
            case Tag::placeObject:
                placePlainly(in, clips);
                return true;
            case Tag::placeObject2:
            case Tag::placeObject3:
                place(in, tag == Tag::placeObject3, clips);
                return true;
            case Tag::removeObject:
                in.u16();
                [[fallthrough]]; // the character's id
            case Tag::removeObject2:
                clips.erase(in.u16());
                return true;
            default:
                return false;
        }
    }

    void placePlainly(BitReader& in, std::map<int, Clip>& clips) {
        Clip clip{character(in.u16())};
        const int depth = in.u16();
        clip.state.matrix = in.matrix();
        // The colours may be missing. A second reader takes them, so that running out of bytes
        // there doesn't fail the first one and lose the clip.
        BitReader rest(in.rest());
        const ColourTransform colours = rest.colourTransform(false);
        if (!rest.failed()) clip.state.colours = colours;
        if (!in.failed()) put(std::move(clip), depth, clips);
    }

    void place(BitReader& in, bool moreFlags, std::map<int, Clip>& clips) {
        enum {
            moves = 0x01,
            hasCharacter = 0x02,
            hasMatrix = 0x04,
            hasColours = 0x08,
            hasRatio = 0x10,
            hasName = 0x20,
            hasClipDepth = 0x40,
            hasClassName = 0x800
        };
        const unsigned flags = moreFlags ? in.u16() : in.u8();
        const int depth = in.u16();
        if (flags & hasClassName) in.text();

        const auto present = clips.find(depth);
        // A move copies the clip at that depth and overwrites the fields that are sent, so a new
        // matrix alone keeps character, colours and name. With nothing there it starts empty, and
        // put drops it unless a character is sent.
        Clip clip = flags & moves && present != clips.end() ? present->second : Clip{};
        if (flags & hasCharacter) clip.character = character(in.u16());
        if (flags & hasMatrix) clip.state.matrix = in.matrix();
        if (flags & hasColours) clip.state.colours = in.colourTransform(true);
        if (flags & hasRatio) in.u16();
        if (flags & hasName) clip.name = in.text().substr(0, maxNameSize);
        if (flags & hasClipDepth) clip.clipDepth = in.u16();
        // The list changes only now, so a tag that is cut leaves the old clip as it was.
        if (!in.failed()) put(std::move(clip), depth, clips);
    }

    void put(Clip clip, int depth, std::map<int, Clip>& clips) {
        // Replaces what is at that depth. A move costs an item like a new clip; a clip with an
        // unknown character costs none and changes nothing.
        if (clip.character && dictionary_.allowance.takeItems(1)) clips[depth] = std::move(clip);
    }

    /// A sprite is known only behind its end, so none can hold itself.
    std::shared_ptr<Character> character(int id) const {
        const auto found = dictionary_.characters.find(id);
        return found == dictionary_.characters.end() ? nullptr : found->second;
    }

    void define(Tag tag, BitReader& in) {
        if (tag == Tag::setBackgroundColor) {
            const Colour colour = in.colour(false);
            if (!in.failed()) background_ = colour;
            return;
        }
        if (tag == Tag::jpegTables) {
            jpegTables_ = in.rest().substr(0, maxJpegTablesSize);
            return;
        }
        const int id = in.u16();
        if (definesBitmap(tag)) return defineBitmap(id, tag, in);
        switch (tag) {
            case Tag::defineShape:
                return add(id, readShape(in, 1, dictionary_));
            case Tag::defineShape2:
                return add(id, readShape(in, 2, dictionary_));
            case Tag::defineShape3:
                return add(id, readShape(in, 3, dictionary_));
            case Tag::defineShape4:
                return add(id, readShape(in, 4, dictionary_));
            case Tag::defineText:
                return add(id, readText(in, 1, dictionary_));
            case Tag::defineText2:
                return add(id, readText(in, 2, dictionary_));
            case Tag::defineFont:
                return add(id, readFont(in, 1, dictionary_));
            case Tag::defineFont2:
                return add(id, readFont(in, 2, dictionary_));
            case Tag::defineFont3:
                return add(id, readFont(in, 3, dictionary_));
            case Tag::defineSprite:
                in.u16(); // frame count
                return add(id, readFirstFrame(in, false));
            case Tag::defineButton:
            case Tag::defineButton2:
                return add(id, readButton(in, tag == Tag::defineButton2));
            default:
                return;
        }
    }

    void add(int id, Character character) {
        if (!dictionary_.allowance.takeItems(1)) return;
        // Own layers are counted here, those of clips in measure, which has already run for
        // sprites and buttons. When an id is defined again, clips placed earlier keep the old
        // character.
        character.parts += character.layers.size();
        dictionary_.characters[id] = std::make_shared<Character>(std::move(character));
    }

    void add(int id, Font font) { dictionary_.fonts[id] = std::move(font); }

    // Fills with this id share the Bitmap queued here, as both ask the dictionary for it. The
    // reader is copied as it stands, just behind the id.
    void defineBitmap(int id, Tag tag, const BitReader& in) {
        // Starting a decoder is work too, be the picture ever so small.
        if (dictionary_.allowance.takeItems(10))
            bitmaps_.push_back({dictionary_.bitmap(id), tag, in});
    }

    /// When the page is known, as its pictures share what may be kept.
    void readBitmaps() {
        std::vector<size_t> sizes;
        for (const EncodedBitmap& bitmap : bitmaps_) sizes.push_back(sizeOf(bitmap));
        dictionary_.allowance.share(sizes);
        // Written through the pointer rather than replaced, because fills read earlier hold the
        // same Bitmap.
        for (const EncodedBitmap& bitmap : bitmaps_) {
            *bitmap.target = decoded(bitmap);
            bitmap.target->solid = isSolid(*bitmap.target);
        }
    }

    struct EncodedBitmap {
        std::shared_ptr<Bitmap> target;
        Tag tag;
        BitReader in;
    };

    // Works on a copy, as measuring moves the reader and decoded has to start at the same place.
    static size_t sizeOf(EncodedBitmap bitmap) {
        if (bitmap.tag == Tag::defineBits || bitmap.tag == Tag::defineBitsJpeg2)
            return sizeOfJpeg(bitmap.in.rest());
        return bitmap.tag == Tag::defineBitsJpeg3 ? sizeOfJpegWithAlpha(bitmap.in)
                                                  : sizeOfLossless(bitmap.in);
    }

    Bitmap decoded(EncodedBitmap bitmap) {
        auto& [target, tag, in] = bitmap;
        Allowance& allowance = dictionary_.allowance;
        if (tag == Tag::defineBits)
            return readJpeg(jpegTables_ + std::string(in.rest()), allowance);
        if (tag == Tag::defineBitsJpeg2) return readJpeg(in.rest(), allowance);
        if (tag == Tag::defineBitsJpeg3) return readJpegWithAlpha(in, allowance);
        return readLossless(in, tag == Tag::defineBitsLossless2, allowance);
    }

    std::vector<EncodedBitmap> bitmaps_;
    Dictionary dictionary_;
    std::string jpegTables_;
    std::optional<Colour> background_;
};

std::unique_ptr<Movie> readPicture(std::string_view file) {
    Allowance allowance;
    auto bitmap = std::make_shared<Bitmap>(readJpeg(file, allowance));
    if (bitmap->pixels.empty()) return nullptr;

    const Rect frame{0, 0, float(bitmap->width) * twipsPerPixel,
                     float(bitmap->height) * twipsPerPixel};
    auto sheet = std::make_shared<Path>();
    sheet->addRect(frame);
    Character root;
    root.layers.push_back({sheet, std::make_shared<Fill>(BitmapFill{
                                      bitmap, {.a = twipsPerPixel, .d = twipsPerPixel}})});
    return std::make_unique<Movie>(frame, std::nullopt, std::move(root));
}

} // namespace

bool isPicture(std::string_view file) {
    // The length is given because the literal holds a zero byte; without it only the first four
    // bytes would be compared.
    return file.starts_with(std::string_view("\xff\xd8\xff\xe0\x00\x10JFIF", 10));
}

int versionOf(std::string_view file) {
    if (isPicture(file)) return pictureVersion;
    const bool isMovie = file.starts_with("FWS") || file.starts_with("CWS");
    // Read as unsigned, or a version from 128 up would be negative where char is signed. A movie
    // with version 0 counts as no page.
    return isMovie && file.size() >= headerSize ? static_cast<uint8_t>(file[3]) : 0;
}

std::optional<int> countBitmaps(std::string_view file) {
    const std::string body = bodyOf(file);
    BitReader in(body);
    if (!readFrame(in)) return std::nullopt;
    int count = 0;
    // Runs up to the end tag, past the first frame where readPage stops. An id that is defined
    // twice counts twice.
    for (Tag tag; (tag = readTag(in).first) != Tag::end;) count += definesBitmap(tag);
    return count;
}

std::unique_ptr<Movie> readPage(std::string_view file) {
    if (isPicture(file)) return readPicture(file);
    const std::string body = bodyOf(file);
    return MovieReader().read(BitReader(body));
}

} // namespace page
