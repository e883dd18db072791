/*
 * Checks how addresses are split, how links are resolved against a page and what remains of an
 * address in a log. Each test is a table of texts and expected results, with no server involved.
 */
#include <gtest/gtest.h>

#include "kit/base/http/CHttpUrl.h"

namespace {

struct Address {
    const char* text;
    const char* scheme;
    const char* host;
    int port;
    const char* requestPath;
};

TEST(HttpUrl, TakesAnAddressApart) {
    // The scheme becomes lower case while the host keeps its spelling, and port 0 gives way to the
    // default of 80. In the path a blank, a line break and each UTF-8 byte are escaped, but an
    // existing %20 is not escaped twice.
    const Address addresses[] = {
        {"HTTP://School.example:8080", "http", "School.example", 8080, "/"},
        {"  https://a/b?c=d/e#f", "https", "a", 443, "/b?c=d/e"},
        {"http://a:0/", "http", "a", 80, "/"},
        {"http://a?b", "http", "a", 80, "/?b"},
        {"http://a/x y\r\nHost: b", "http", "a", 80, "/x%20y%0D%0AHost:%20b"},
        {"http://a/考%20.png?[x]", "http", "a", 80, "/%E8%80%83%20.png?[x]"},
        {"file:///tmp/a", "file", "", 0, "/tmp/a"},
    };
    for (const auto& address : addresses) {
        SCOPED_TRACE(address.text);
        CHttpUrl url;
        ASSERT_TRUE(url.Initialize(address.text));
        EXPECT_EQ(url.GetScheme(), address.scheme);
        EXPECT_EQ(url.GetHost(), address.host);
        EXPECT_EQ(url.GetPort(), address.port);
        EXPECT_EQ(url.GetRequestPath(), address.requestPath);
    }
    // Refused are blank texts, a foreign or missing scheme, an empty host and a line break within
    // the host.
    for (const char* text :
         {"", "   ", "ftp://a/", "a/b", "http://", "http://:80/", "http://a\r\nb/"})
        EXPECT_FALSE(CHttpUrl().Initialize(text)) << text;
}

TEST(HttpUrl, FollowsALinkAsABrowserDoes) {
    CHttpUrl page;
    ASSERT_TRUE(page.Initialize("http://a:81/b/c/d?q"));
    // Relative links start from the folder /b/c/. Three steps up from there end at the root, dots
    // behind '?' are left alone, and the colon in "../y:z" does not make a scheme.
    const std::pair<const char*, const char*> links[] = {
        {"https://x/y", "https://x/y"},
        {"//x/y", "http://x/y"},
        {"/y?z=../w", "http://a:81/y?z=../w"},
        {"y/", "http://a:81/b/c/y/"},
        {"../y:z", "http://a:81/b/y:z"},
        {"../../../y", "http://a:81/y"},
        {".", "http://a:81/b/c/"},
        {"?p", "http://a:81/b/c/d?p"},
    };
    for (const auto& [link, target] : links) EXPECT_EQ(page.Combine(link), target) << link;
}

TEST(HttpUrl, KeepsSecretsOutOfTheLog) {
    // Name, password and query must be gone; an address without them stays whole.
    EXPECT_EQ(loggableUrl("http://joe:secret@a/b?token=1"), "a/b");
    EXPECT_EQ(loggableUrl("http://a/b"), "http://a/b");
}

} // namespace
