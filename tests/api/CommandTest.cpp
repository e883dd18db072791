#include "ApiTest.h"
#include "api/LXHelpCommand.h"
#include "api/LXTextCommand.h"

namespace {

using CommandTest = ApiTest;

TEST_F(CommandTest, AnAnswerReachesItsCaller) {
    answers_["/misc/text/get"] = {.body = R"({"state": "2", "res": {"text": "你好", "more": 5}})"};
    QString text, more;
    bool ended = false;
    LXTextCommand().getTextWithPosition("a+b &", {[&](auto* output, bool failed) {
                                                      EXPECT_FALSE(failed);
                                                      text = output->text;
                                                      more = output->res["more"].toString();
                                                  },
                                                  [&] { ended = true; }});
    waitFor([&] { return ended; });
    EXPECT_EQ(text, "你好");
    EXPECT_EQ(more, "5");
    EXPECT_EQ(requests_[0]["position"], "a+b &");
}

} // namespace
