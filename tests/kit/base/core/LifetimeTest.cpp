/*
 * Checks when objects end: singletons through CCleanBase::CleanAll(), counted ones when their last
 * holder lets go. Destructors leave their traces in ended and alive, which the tests compare.
 */
#include <gmock/gmock.h>

#include "kit/base/core/CReferenceControlT.h"
#include "kit/base/core/CSingletonT.h"

namespace {

std::string ended;

template <char name>
struct Named {
    ~Named() { ended += name; }
};

TEST(Lifetime, SingletonsEndNewestFirstAndMayStartAgain) {
    CSingletonT<Named<'a'>>::Instance();
    CSingletonT<Named<'b'>>::Instance();
    // Asking again for a running singleton doesn't move it in the order, so 'b' still ends before
    // 'a'.
    CSingletonT<Named<'a'>>::Instance();
    CCleanBase::CleanAll();
    EXPECT_EQ(ended, "ba");
    CSingletonT<Named<'a'>>::Instance();
    CCleanBase::CleanAll();
    EXPECT_EQ(ended, "baa");
}

struct Node : CReferenceControlT<> {
    explicit Node(int& alive) : alive(alive) { ++alive; }
    ~Node() override { --alive; }
    int& alive;
    CSmartPointerT<Node> next;
};

TEST(Lifetime, CountedObjectsLiveAsLongAsTheyAreHeld) {
    int alive = 0;
    auto list = makeCounted<Node>(alive);
    list->next = makeCounted<Node>(alive);
    list = list->next; // the old head holds the new one
    EXPECT_EQ(alive, 1);
    const CSmartPointerT<IReferenceControl> other = list;
    list.reset();
    EXPECT_EQ(alive, 1);

    auto* unheld = new Node(alive);
    // Releasing at a count of zero returns 0 and doesn't delete, so the test must.
    EXPECT_EQ(unheld->ReleaseReference(), 0u);
    EXPECT_EQ(alive, 2);
    delete unheld;
}

} // namespace
