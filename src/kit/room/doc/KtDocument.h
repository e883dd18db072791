#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kit/base/core/SharedBytes.h"
#include "kit/room/doc/KtAnnoList.h"

struct KtPage {
    uint32_t id = 0;
    std::string name;
    uint8_t bitCount = 24;
    int16_t width = 0;
    int16_t height = 0;
    std::string extraText;
    std::string fullText;
    std::string titleText;
    std::string comment;
    std::string animationConfig; // empty without animation steps
    int32_t step = 0;
    SharedBytes bytes; // a SWF movie or a JPEG picture; null until it has come
    KtAnnoList annos;
};

struct KtDocument {
    std::vector<KtPage> pages;
    uint32_t id = 0;
    int32_t type = 0;
    std::string name;
    UserId owner{};
    bool savedOnServer = false;
    int32_t currentPageIndex = 0;

    KtPage* FindPage(uint32_t pageId); // the first with the id
    KtPage* GetCurrentPage();
    /// Stays where it is when there is no such page.
    void TurnTo(uint32_t pageId);
};
