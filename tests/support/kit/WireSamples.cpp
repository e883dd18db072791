/*
 * Makes sample messages by walking their fields with a reader that invents the values, and then
 * encodes them. Each of the three Inventors fills a fresh message, and the length of its tail is
 * kept beside the encoded bytes.
 */
#include "support/kit/WireSamples.h"

#include <cstring>

namespace {

/// A reader that makes up what it reads.
class Inventor final : public WireIo {
public:
    Inventor(uint8_t first, uint8_t step) : WireIo(true), next_(first), step_(step) {}

    size_t tailLength = 0;

    void Bytes(void* bytes, uint32_t size) override {
        // The value runs on from field to field and wraps after 255. A step of 0 repeats the first
        // value throughout.
        for (uint32_t i = 0; i < size; ++i, next_ += step_) static_cast<uint8_t*>(bytes)[i] = next_;
    }

    void Count(void* number, uint32_t size) override {
        const uint64_t two = 2;
        // Copies the low bytes on a little-endian machine, so a count of 1, 2, 4 or 8 bytes reads
        // 2.
        std::memcpy(number, &two, size);
    }

    void Text(std::string& text) override { text = "text " + std::to_string(++texts_); }

    void Tail(CDataPackage& data) override {
        data = CDataPackage::Copy("tail");
        tailLength = data.GetPackageLength();
    }

private:
    uint8_t next_;
    const uint8_t step_;
    int texts_ = 0;
};

} // namespace

std::string bytesOf(std::string_view spelling) {
    std::string bytes;
    for (size_t at = 0; at < spelling.size(); ++at) {
        if (spelling[at] == '\'') {
            const size_t end = spelling.find('\'', at + 1);
            bytes += spelling.substr(at + 1, end - at - 1);
            // Stays on the closing quote, which the loop then steps over.
            at = end;
        } else if (spelling[at] != ' ') {
            bytes +=
                static_cast<char>(std::stoi(std::string(spelling.substr(at++, 2)), nullptr, 16));
        }
    }
    return bytes;
}

std::vector<WireSample> wireSamples(WireRecord header, const WireKind& kind, uint16_t type) {
    std::vector<WireSample> samples;
    for (Inventor inventor : {Inventor(1, 1), Inventor(0, 0), Inventor(0xFF, 0)}) {
        // The type is known only to the kind, so its own function has to destroy the message.
        const std::unique_ptr<void, void (*)(void*)> message(kind.make(type), kind.destroy);
        kind.walk(message.get(), inventor);
        CDataPackage package;
        EXPECT_EQ(wireEncode({header, {message.get(), kind.walk}}, package), RESULT_OK) << type;
        samples.push_back({package.FlattenPackage(), inventor.tailLength});
    }
    return samples;
}
