#pragma once

#include <cstdint>
#include <string>
#include <variant>

enum class DataKind : uint8_t {
    Document = 0,
    Page = 1,
    Annotation = 2,
    Vote = 3,
    Survey = 4,
    Action = 5,
    ScreenStart = 6,
    ScreenStop = 7,
    Photo = 10,
    Lottery = 11,
    VideoParam = 12,
    Layout = 13,
    Chat = 18,
    Browser = 253,
    PageContent = 254 // made by readers, ahead of the page
};

struct PageInfo {
    std::string title;
    std::string thumb;
    std::string url;
    std::string animation; // XML
    uint32_t width = 0;
    uint32_t height = 0;
    uint16_t step = 0;
    bool speedUp = false;
};

/// Of a shared screen, a photo or the camera.
struct PictureInfo {
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t fps = 0;
};

/// Something that happened in a class.
struct DataItem {
    DataKind kind = DataKind::Document;
    uint32_t start = 0;
    uint32_t end = 0;
    uint32_t id = 0;         // of the document or page; a lottery's command
    uint32_t documentId = 0; // of a page and its content
    uint32_t type = 0;       // of a document or a layout
    /// The file of a page or photo, the bytes of a page's content, the name of a document, the XML
    /// of a command or chat, the address for the browser, the text of a lottery.
    std::string text{};
    std::variant<std::monostate, PageInfo, PictureInfo> details{};

    const PageInfo& Page() const { return std::get<PageInfo>(details); }
    const PictureInfo& Picture() const { return std::get<PictureInfo>(details); }
};
