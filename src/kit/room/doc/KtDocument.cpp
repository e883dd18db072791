/*
 * Finds pages by their id and keeps track of the current one by its index, which stays good when
 * the vector of pages moves. An index out of range means no current page.
 */
#include "kit/room/doc/KtDocument.h"

#include <algorithm>
#include <utility>

KtPage* KtDocument::FindPage(uint32_t pageId) {
    const auto page = std::ranges::find(pages, pageId, &KtPage::id);
    return page == pages.end() ? nullptr : &*page;
}

KtPage* KtDocument::GetCurrentPage() {
    const bool valid = currentPageIndex >= 0 && std::cmp_less(currentPageIndex, pages.size());
    return valid ? &pages[currentPageIndex] : nullptr;
}

void KtDocument::TurnTo(uint32_t pageId) {
    if (const KtPage* page = FindPage(pageId))
        currentPageIndex = static_cast<int32_t>(page - pages.data());
}
